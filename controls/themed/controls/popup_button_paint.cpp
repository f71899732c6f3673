#include "controls/themed/controls/popup_button.h"

using namespace themed;

void TCustomElPopupButton::Paint(TCanvas& canvas) {
  const TRect all = ClientRect();
  const int arrow_width = use_arrow_ ? GetArrowWidth() : 0;
  const TRect button{0, 0, all.Right - arrow_width, all.Bottom}, arrow{button.Right, 0, all.Right, all.Bottom};
  if (IsThemeApplied()) {
    PaintThemed(canvas, button, arrow);
  } else if (HasOwnLook()) {
    PaintFace(canvas);
    PaintBevels(canvas, button, arrow);
  } else {
    PaintPlain(canvas, arrow);
  }
  TRect area = all.Shrunk(!IsThemeApplied() && Framed() && !use_arrow_);
  if (keep_off_frame_) area = area.Shrunk(thin_ ? 1 : 2);
  PaintContent(canvas, area, arrow_width);
  area.Right -= arrow_width;
  if (Focused() && show_focus_) DrawFocusRect(canvas, area.Shrunk(2));
}

bool TCustomElPopupButton::HasOwnLook() const {
  return Color() != clBtnFace || Transparent() || ImageForm() || !background_.Empty() || !down_background_.Empty() ||
         MoneyFlat() || old_styled_ || thin_ || custom_shadows_ || !show_border_;
}

// --- With a visual style ---------------------------------------------------------------------------------------------

int TCustomElPopupButton::ThemeState() const {
  if (!Usable()) return PBS_DISABLED;
  return LooksPressed() ? PBS_PRESSED : Hot() ? PBS_HOT : Framed() || Focused() ? PBS_DEFAULTED : PBS_NORMAL;
}

void TCustomElPopupButton::PaintThemed(TCanvas& canvas, const TRect& button, const TRect& arrow) {
  if (use_arrow_) ThemeService.DrawThemeBackground(Theme(), canvas, BP_PUSHBUTTON, 0, ClientRect(), nullptr);
  ThemeService.DrawThemeBackground(Theme(), canvas, BP_PUSHBUTTON, ThemeState(), button, nullptr);
  if (!use_arrow_) return;
  if (!combo_theme_.Get()) return DrawArrow(canvas, arDown, arrow, Usable(), Font().Color());
  const bool down = State() == ebsExclusive || State() == ebsArrowDown;
  const int state = !Usable() ? PBS_DISABLED : down ? PBS_PRESSED : Hot() ? PBS_HOT : PBS_NORMAL;
  ThemeService.DrawThemeBackground(combo_theme_.Get(), canvas, CP_DROPDOWNBUTTON, state, arrow, nullptr);
}

// --- In the program's look -------------------------------------------------------------------------------------------

void TCustomElPopupButton::PaintPlain(TCanvas& canvas, const TRect& arrow) {
  TLooks looks;
  if (Hot() || Focused()) looks += {lkHot};
  if (LooksPressed()) looks += {lkPressed};
  if (Framed()) looks += {lkDefault};
  if (!Usable()) looks = {lkDisabled};
  if (flat_ && (looks - TLooks{lkDisabled}).Empty() && State() != ebsArrowDown) {
    canvas.FillRect(ClientRect(), Color());
  } else {
    DrawPushButton(canvas, ClientRect(), looks);
    if (use_arrow_)
      DrawPushButton(canvas, arrow, State() == ebsArrowDown ? TLooks{lkPressed} : looks - TLooks{lkDefault});
  }
  if (use_arrow_) DrawArrow(canvas, arDown, arrow, Usable(), CaptionColor(false));
}

// --- With light and shadow -------------------------------------------------------------------------------------------

void TCustomElPopupButton::PaintFace(TCanvas& canvas) {
  if (Transparent()) return;
  if (!PaintImageForm(canvas)) canvas.FillRect(ClientRect(), Color());
  canvas.Draw(0, 0, LooksPressed() ? down_background_ : background_);
}

void TCustomElPopupButton::PaintBevels(TCanvas& canvas, TRect button, TRect arrow) {
  const bool pressed = LooksPressed(), arrow_pressed = State() == ebsDown || State() == ebsArrowDown;
  const TBevelShades shades = custom_shadows_ ? TBevelShades{shades_.Highlight, shades_.Dark, Color(), shades_.Shadow}
                                              : ShadesOf(shadow_follows_ ? Color() : clBtnFace);
  if (Framed()) {
    canvas.FrameRect(button, MoneyFlat() ? MoneyFlatColor(pressed, Hot()) : old_styled_ ? cl3DDkShadow : clBtnShadow);
    if (!use_arrow_) button = button.Shrunk(1);
    ++arrow.Top, --arrow.Bottom;
  }
  const bool border = show_border_ && (background_.Empty() || border_on_background_), lit = Hot() || Focused();
  if (MoneyFlat()) {
    if (border || flat_) canvas.FrameRect(button, MoneyFlatColor(pressed, Hot()));
    if (border) canvas.FrameRect(arrow, MoneyFlatColor(arrow_pressed, Hot()));
  } else if (border) {
    const bool strong = !thin_ && !flat_ && (old_styled_ || (lit && !pressed));
    if (!flat_ || pressed || lit) DrawBevel(canvas, button, strong, pressed, shades, thin_ || flat_);
    const bool strong_arrow = (hot_ == ptArrow || old_styled_) && !thin_ && !down_;
    if (use_arrow_ && (!flat_ || Hot() || State() == ebsExclusive || State() == ebsArrowDown))
      DrawBevel(canvas, arrow, strong_arrow, arrow_pressed, shades, thin_ || flat_);
  }
  if (use_arrow_) DrawArrow(canvas, arDown, arrow, Usable(), Font().Color());
}

// --- Picture and caption ---------------------------------------------------------------------------------------------

void TCustomElPopupButton::PaintContent(TCanvas& canvas, TRect area, int arrow_width) {
  const std::size_t wanted = !Usable()                        ? DisabledList
                             : LooksPressed() && DownImages() ? DownList
                             : Hot()                          ? HotList
                                                              : PlainList;
  const std::size_t look = lists_[wanted] ? wanted : PlainList;
  glyph_.SetImages(lists_[look].Get());
  glyph_.SetAlphaImages(lists_[FirstMask + look].Get());

  TElGlyphFace face = face_;
  face.Client = area;
  face.ArrowWidth = arrow_width;
  const bool same_picture = UseImageList() && (!DownImages() || DownImages() == Images());
  if (LooksPressed() && (State() == ebsExclusive || same_picture || UseIcon())) face.Offset = {1, 1};
  face.Caption = Caption();
  face.MultiLine = !IsHTML() && Caption().find(u"\r\n") != TElFString::npos;
  face.TextDrawType = TextDrawType();
  face.State = State();
  face.GlyphState = UseImageList() && look == DisabledList ? ebsUp : State();
  if (IsThemeApplied() && ParentFont())
    face.Theme = Theme(), face.ThemePart = BP_PUSHBUTTON, face.ThemeState = ThemeState();
  if (IsHTML()) face.Renderer = &RendererWith(Font());
  canvas.Font.SetColor(CaptionColor(Hot() && !LooksPressed() && !HasOwnLook() && !IsThemeApplied()));
  text_rect_ = glyph_.Draw(canvas, face);
}
