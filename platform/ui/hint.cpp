#include "platform/ui/hint.h"

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/text.h"
#include "platform/ui/application.h"

namespace {

constexpr TTextFlags Flags{tfWordBreak, tfNoPrefix, tfExpandTabs};
constexpr std::string_view End{"\0\0\xFE\xFF", 4};

std::u16string WideText(const std::string& hint) { return UnpackHint(hint).value_or(ToWide(hint)); }

}  // namespace

PUBLISHED(THintWindow) {
  PROPERTY(ParentFont, false);
  PROPERTY(ParentColor, false);
}

THintWindow::THintWindow(TComponent* owner) : TCustomControl(owner) {
  Font().AssignNamed("small");
  Font().SetColor(clInfoText);
  SetColor(clInfoBk);
}

TRect THintWindow::CalcHintRect(int max_width, const std::string& hint) {
  const TSize text = CalcText(Font(), WideText(hint), std::max(max_width - 12, 1), Flags);
  return {0, 0, text.Width + 12, text.Height + 6};
}

void THintWindow::ActivateHint(const TRect& screen, const std::string& hint) {
  SetCaption(hint);
  const TRect area = Screen().AreaAt(screen.TopLeft());
  const int left = std::max(std::min(screen.Left, area.Right - screen.Width()), area.Left),
            top = std::max(std::min(screen.Top, area.Bottom - screen.Height()), area.Top);
  SetBounds(left, top, screen.Width(), screen.Height());
  ShowFloating({left, top});
  shown_ = true;
  Invalidate();
}

void THintWindow::HideHint() {
  if (std::exchange(shown_, false)) HideFloating();
}

void THintWindow::Paint(TCanvas& canvas) {
  canvas.FillRect(ClientRect(), Color());
  canvas.FrameRect(ClientRect(), clWindowFrame);
  DrawText(canvas, WideText(Caption()), {6, 3, ClientWidth() - 5, ClientHeight() - 2}, Flags);
}

std::string GetShortHint(const std::string& hint) {
  const std::string narrow = hint.substr(0, hint.find('|'));
  const auto wide = UnpackHint(hint);
  return wide ? PackHint(narrow, wide->substr(0, wide->find(u'|'))) : narrow;
}

std::string GetLongHint(const std::string& hint) {
  const std::string narrow = hint.substr(0, hint.find('\0'));
  return narrow.substr(narrow.find('|') + 1);
}

std::string PackHint(std::string_view narrow, std::u16string_view wide) {
  if (wide.empty()) return {};
  std::string packed(narrow.substr(0, narrow.find('\0')));
  packed += '\0';
  for (char16_t unit : wide) packed += {static_cast<char>(unit & 255), static_cast<char>(unit >> 8)};
  return packed += End;
}

std::optional<std::u16string> UnpackHint(std::string_view hint) {
  if (!hint.ends_with(End)) return std::nullopt;
  hint.remove_suffix(End.size());
  const std::size_t zero = hint.find('\0');
  if (zero == hint.npos) return std::nullopt;
  std::u16string wide;
  for (std::size_t i = zero + 1; i + 1 < hint.size(); i += 2)
    wide += static_cast<char16_t>(static_cast<unsigned char>(hint[i]) | static_cast<unsigned char>(hint[i + 1]) << 8);
  return wide;
}
