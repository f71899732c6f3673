#include "controls/themed/controls/glyph.h"

#include "controls/themed/base/drawing.h"

using namespace themed;

namespace {

std::vector<std::weak_ptr<TElGlyphList>>& LivingLists() {
  static std::vector<std::weak_ptr<TElGlyphList>> lists;
  std::erase_if(lists, [](const auto& list) { return list.expired(); });
  return lists;
}

// A picture with soft edges would be a blot if it were embossed.
TBitmap DisabledLook(const TBitmap& picture) {
  if (picture.HasAlpha()) return picture.Disabled();
  TBitmap embossed = TBitmap::Clear(picture.Width(), picture.Height());
  embossed.Canvas()->DrawEmbossed(0, 0, picture.Mask(clDefault));
  return embossed;
}

unsigned LineFlags(const TElGlyphFace& face) {
  return (face.MultiLine ? 0 : DT_SINGLELINE) | (face.ShowAccel ? 0 : DT_NOPREFIX);
}

TSize CaptionSize(TCanvas& canvas, const TElGlyphFace& face, int width) {
  if (!face.ShowText || face.Caption.empty()) return {};
  if (face.Renderer) {
    face.Renderer->Prepare(face.Caption, 0, false);
    return {face.Renderer->Data().TextWidth, face.Renderer->Data().TextHeight};
  }
  TRect extent;
  if (face.Theme && !Failed(ThemeService.GetThemeTextExtent(face.Theme, canvas, face.ThemePart, face.ThemeState,
                                                            face.Caption, LineFlags(face), &face.Client, extent)))
    return {extent.Width(), extent.Height()};
  return MeasureText(canvas.Font, face.Caption, LineFlags(face), width);
}

// Where picture and caption begin along the side on which they follow each other.
std::pair<int, int> Along(const TElGlyphFace& face, int room, int picture, int text) {
  int margin = face.Margin, spacing = picture && text ? face.Spacing : 0;
  const int free = room - picture - text;
  if (margin == -1 && spacing == -1)
    margin = spacing = free / 3;
  else if (margin == -1)
    margin = (free - spacing) / 2;
  else if (spacing == -1)
    spacing = (free - margin) / 2;
  if (face.Layout == blGlyphLeft || face.Layout == blGlyphTop) return {margin, margin + picture + spacing};
  return {room - margin - picture, room - margin - picture - spacing - text};
}

TRect DrawCaption(TCanvas& canvas, const TRect& place, const TElGlyphFace& face) {
  constexpr unsigned sides[] = {DT_LEFT, DT_RIGHT, DT_CENTER};
  const unsigned flags = (face.MultiLine ? sides[face.Alignment] : DT_CENTER) | DT_VCENTER | LineFlags(face);
  if (face.Renderer) {
    face.Renderer->Draw(canvas, {}, place);
  } else if (face.Theme) {
    ThemeService.DrawThemeText(face.Theme, canvas, face.ThemePart, face.ThemeState, face.Caption, flags, 0, place);
  } else if (face.State == ebsDisabled) {
    DrawDisabledText(canvas, place, face.Caption, flags | DT_END_ELLIPSIS);
  } else {
    DrawTextEffect(canvas, place, face.Caption, face.TextDrawType, flags | DT_END_ELLIPSIS);
    return place.Shrunk(face.TextDrawType == tdtNormal ? -1 : face.TextDrawType == tdtShadowed ? -3 : -2);
  }
  return place;
}

}  // namespace

void DrawListImage(TCanvas& canvas, const TRect& place, const TImageList& images, const TImageList* masks, int index) {
  const TBitmap image = images.GetBitmap(index), mask = masks ? masks->GetBitmap(index) : TBitmap();
  if (mask.Empty() || image.Empty()) return canvas.StretchDraw(place, image);
  AlphaCopyRectMasked(canvas, place, image, {0, 0, image.Width(), image.Height()}, mask, 255);
}

// --- The shared lists ------------------------------------------------------------------------------------------------

TElGlyphList::TElGlyphList(int width, int height) : TImageList(nullptr) {
  SetWidth(width);
  SetHeight(height);
}

int TElGlyphList::AllocateIndex() {
  const auto index = static_cast<std::size_t>(std::find(used_.begin(), used_.end(), false) - used_.begin());
  if (index == used_.size()) Add(TBitmap::Clear(Width(), Height())), used_.push_back(true);
  used_[index] = true;
  return static_cast<int>(index);
}

int TElGlyphList::AddMasked(const TBitmap& image, TColor transparent) {
  TBitmap keyed(image);
  if (transparent != clNone) keyed.SetTransparentColor(transparent);
  const int index = AllocateIndex();
  Replace(index, keyed);
  return index;
}

void TElGlyphList::Delete(int index) {
  if (index >= 0 && index < Count()) used_[static_cast<std::size_t>(index)] = false;
}

std::shared_ptr<TElGlyphList> TElGlyphCache::GetList(int width, int height) {
  for (const auto& cached : LivingLists())
    if (auto list = cached.lock(); list->Width() == width && list->Height() == height) return list;
  auto list = std::make_shared<TElGlyphList>(width, height);
  LivingLists().push_back(list);
  return list;
}

bool TElGlyphCache::Empty() { return LivingLists().empty(); }

// --- TElButtonGlyph --------------------------------------------------------------------------------------------------

TElButtonGlyph::TElButtonGlyph() {
  glyph_.OnChange = {this, &TElButtonGlyph::GlyphChanged};
  icon_.OnChange = [this](TObject*) {
    if (icon_.Empty()) UseIcon = false;
    OnChange(this);
  };
}

void TElButtonGlyph::Invalidate() {
  for (int& index : indexes_)
    if (list_) list_->Delete(std::exchange(index, -1));
  list_.reset();
}

void TElButtonGlyph::GlyphChanged(TObject*) {
  if (glyph_.Empty() || glyph_.Width() % glyph_.Height() == 0) {
    const int count = glyph_.Empty() ? 1 : glyph_.Width() / glyph_.Height();
    count_ = count <= 4 ? count : 1;
  }
  Invalidate();
  OnChange(this);
}

void TElButtonGlyph::SetNumGlyphs(int count) {
  if (count <= 0 || count == count_) return;
  count_ = std::min(count, 4);
  Invalidate();
  OnChange(this);
}

void TElButtonGlyph::SetList(TRef<TImageList>& list, TImageList* value) {
  if (std::exchange(list, value).Get() != value) OnChange(this);
}

void TElButtonGlyph::SetImageIndex(int index) {
  if (std::exchange(image_index_, index) != index) OnChange(this);
}

int TElButtonGlyph::CreateButtonGlyph(TElButtonState state) {
  if (state == ebsDown && count_ < 3) state = ebsUp;
  const int width = glyph_.Width() / count_, height = glyph_.Height();
  if (indexes_[state] >= 0 || width <= 0 || height <= 0) return indexes_[state];
  if (!list_) list_ = TElGlyphCache::GetList(width, height);
  const TBitmap picture = glyph_.Part(TRect::Of(state < count_ ? state * width : 0, 0, width, height));
  if (state == ebsDisabled && count_ < 2) return indexes_[state] = list_->AddMasked(DisabledLook(picture), clNone);
  const TColor own = glyph_.TransparentColor();
  const TColor left_out = picture.HasAlpha() ? clNone : own == clNone || state == ebsDisabled ? clDefault : own;
  return indexes_[state] = list_->AddMasked(picture, left_out);
}

TSize TElButtonGlyph::FitPicture(TSize room) {
  const TSize natural = UseImageList && images_ ? TSize{images_->Width(), images_->Height()}
                        : UseIcon               ? TSize{icon_.Width(), icon_.Height()}
                                                : TSize{glyph_.Width() / count_, glyph_.Height()};
  TSize size = natural;
  if (size.Width <= 0 || size.Height <= 0) return {};
  if (size.Height > room.Height) size = {size.Width * (room.Height - 2) / size.Height, room.Height - 2};
  if (size.Width > std::max(room.Width, 0)) size = {room.Width - 2, size.Height * (room.Width - 4) / size.Width};
  scaled_ = size != natural;
  return {std::max(size.Width, 0), std::max(size.Height, 0)};
}

void TElButtonGlyph::DrawPicture(TCanvas& canvas, const TRect& place, const TElGlyphFace& face) {
  if (UseImageList && images_) {
    if (image_index_ < 0 || image_index_ >= images_->Count()) return;
    if (face.GlyphState == ebsDisabled)
      return canvas.StretchDraw(place, DisabledLook(images_->GetBitmap(image_index_)));
    if (face.GlyphState != ebsExclusive) canvas.FillRect(place, face.Color);
    DrawListImage(canvas, place, *images_.Get(), masks_.Get(), image_index_);
  } else if (UseIcon) {
    canvas.StretchDraw(place, icon_);
  } else if (const int index = CreateButtonGlyph(face.GlyphState); index >= 0) {
    DrawListImage(canvas, place, *list_, nullptr, index);
  }
}

TRect TElButtonGlyph::Draw(TCanvas& canvas, const TElGlyphFace& face) {
  const TSize room{face.Client.Width() - face.ArrowWidth, face.Client.Height()};
  scaled_ = false;
  const TSize picture = face.ShowGlyph ? FitPicture(room) : TSize{};
  TSize text = CaptionSize(canvas, face, room.Width);
  const bool beside = face.Layout == blGlyphLeft || face.Layout == blGlyphRight;
  const int taken = beside && picture.Width > 0 ? picture.Width + std::max(face.Spacing, 0) : 0;
  text.Width = std::clamp(room.Width - taken - std::max(beside ? face.Margin : 0, 0), 0, text.Width);
  const auto [picture_at, text_at] = beside ? Along(face, room.Width, picture.Width, text.Width)
                                            : Along(face, room.Height, picture.Height, text.Height);
  const auto place = [&](int at, TSize size) {
    const TPoint corner =
        beside ? TPoint{at, (room.Height - size.Height) / 2} : TPoint{(room.Width - size.Width) / 2, at};
    return TRect::Of(corner.X, corner.Y, size.Width, size.Height).Moved(face.Client.TopLeft() + face.Offset);
  };
  if (picture != TSize{}) DrawPicture(canvas, place(picture_at, picture), face);
  return text == TSize{} ? place(text_at, text) : DrawCaption(canvas, place(text_at, text), face);
}
