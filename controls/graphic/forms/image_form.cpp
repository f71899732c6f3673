/*
 * Lets a picture give a borderless form its look, its outline and something to drag it by. The
 * base class draws a picture and follows its size; the derived one passes that size, and a region
 * made from the picture's pixels, on to the form around it. Reading a description may leave a
 * shape in stored_, which Loaded applies, or else Loaded builds one from the picture. From then on
 * shaped_ decides whether the padded copy is painted and whether there is a region to release.
 * Input arrives in Observe, which asks StartsDrag about a press and then moves the form itself.
 */
#include "controls/graphic/forms/image_form.h"

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/ui/message.h"

PUBLISHED(TfcCustomImage) {
  PROPERTY(AutoSize, false);
  publisher.ReadOnly<&TfcCustomImage::GetPicture>("Picture");
}

PUBLISHED(TfcCustomImageForm) {
  PROPERTY(Align, alClient);
  PROPERTY(CaptionBarControl, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(DragTolerance, 5);
  PROPERTY(Options, TfcImageFormOptions{}.Bits());
  PROPERTY(TransparentColor, clNone);
}

PUBLISHED(TfcImageForm) {}

// --- TfcCustomImage ------------------------------------------------------------------------------------------------

TfcCustomImage::TfcCustomImage(TComponent* owner) : TGraphicControl(owner) {
  SetControlStyle(ControlStyle() + TControlStyle{csReplicatable});
  SetBounds(0, 0, 105, 105);
  // PictureChanged is virtual, so the call reaches the override that also drops the padded copy.
  picture_.OnChange = {this, &TfcCustomImage::PictureChanged};
}

void TfcCustomImage::SetAutoSize(bool value) {
  auto_size_ = value;
  // Switching it on takes the size of a picture that is already there; switching it off keeps the
  // present bounds.
  PictureChanged(nullptr);
}

void TfcCustomImage::PictureChanged(TObject*) {
  // An empty picture leaves the bounds alone. SetBounds is virtual too, and in the derived class
  // it can resize the form.
  if (auto_size_ && !picture_.Empty()) SetBounds(Left(), Top(), picture_.Width(), picture_.Height());
  Invalidate();
}

std::unique_ptr<TCanvas> TfcCustomImage::GetCanvas() {
  if (picture_.Empty()) picture_.Assign(TBitmap(Width(), Height()));
  if (!picture_.Bitmap()) throw EInvalidOperation("Can only modify an image if it contains a bitmap");
  return picture_.Bitmap()->Canvas();
}

void TfcCustomImage::Paint(TCanvas& canvas) {
  if (!picture_.Empty()) canvas.StretchDraw(DestRect(), *picture_.Graphic());
}

// --- TfcCustomImageForm --------------------------------------------------------------------------------------------

TfcCustomImageForm::TfcCustomImageForm(TComponent* owner) : TfcCustomImage(owner) {
  // Goes past the own SetAlign, which would clear fills_form_ and with it the mark that nobody has
  // chosen an alignment.
  inherited::SetAlign(alClient);
  AddInputObserver(this, orForm);
}

void TfcCustomImageForm::BeforeDestruction() {
  // A form that lives on would otherwise keep the outline of a picture that is gone; one that is
  // being destroyed itself is left alone.
  if (Parent() && !Parent()->Is(csDestroying)) ReleaseRegion();
  inherited::BeforeDestruction();
}

// In a description Align stands behind the place, which alClient would overrule: until Loaded it does not hold.
void TfcCustomImageForm::SetAlign(TAlign align) {
  // Any call counts as a choice, even one with alClient: SetParent and Loaded then leave the
  // alignment as it is.
  fills_form_ = false;
  inherited::SetAlign(align);
}

void TfcCustomImageForm::SetParent(TWinControl* parent) {
  TCustomForm* form = ParentForm(parent);
  if (Is(csLoading) && fills_form_) inherited::SetAlign(alNone);
  // The control is put on the form itself, not on the window that was given, so the parent is also
  // what gets shaped and dragged.
  inherited::SetParent(form);
  if (form) form->SetBorderStyle(bsNone);
}

void TfcCustomImageForm::Loaded() {
  inherited::Loaded();
  if (fills_form_) inherited::SetAlign(alClient);
  // A shape that was read goes before the one the picture would give. The exchange empties
  // stored_, so it is used just once.
  stored_.Empty() ? BuildRegion() : Shape(std::exchange(stored_, {}));
}

// --- Picture -------------------------------------------------------------------------------------------------------

namespace {

// Where the picture is made larger, its edge blends with what lies beside it. That is given the edge's own colours, or
// the colour that is left out would show as a fringe.
TBitmap Padded(const TBitmap& picture, TColor transparent) {
  constexpr int reach = 2;  // pixels that can take part
  TBitmap padded = picture;
  padded.SetPixelFormat(pf24bit);
  const int width = picture.Width(), height = picture.Height();
  // 0 is a pixel not yet coloured, 1 one of the shape, 2 and 3 those coloured in the first and
  // second ring.
  std::vector<char> filled(static_cast<std::size_t>(width * height));
  const auto at = [&](int x, int y) -> char& { return filled[static_cast<std::size_t>(y * width + x)]; };
  const TRegion shape = RegionOf(picture, transparent);
  for (const TRect& rect : shape.Rects())
    for (int y = rect.Top; y < rect.Bottom; ++y) std::fill_n(&at(rect.Left, y), rect.Width(), 1);
  for (int ring = 1; ring <= reach; ++ring)
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        if (at(x, y)) continue;
        for (const TPoint& beside : {TPoint{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}}) {
          if (!TRect{0, 0, width, height}.Contains(beside)) continue;
          // Marks above the present ring were set in this same pass and must not spread further in
          // it. If the shape ends at x = 59, ring 1 colours 60 with mark 2; 61 then sees a 2, is
          // passed over, and gets its colour in ring 2.
          if (const char from = at(beside.X, beside.Y); !from || from > ring) continue;
          padded.SetPixel(x, y, padded.Pixel(beside.X, beside.Y));
          at(x, y) = static_cast<char>(ring + 1);
          break;
        }
      }
  return padded;
}

}  // namespace

void TfcCustomImageForm::PictureChanged(TObject* sender) {
  // Paint reuses padded_ for as long as it is not empty, so the copy has to go whenever the
  // picture changes.
  padded_.Release();
  inherited::PictureChanged(sender);
}

void TfcCustomImageForm::Paint(TCanvas& canvas) {
  const TBitmap* bitmap = GetPicture().Bitmap();
  // Only a shaped form needs the padding; a picture that is no bitmap has no pixels to pad from
  // and is drawn as it is.
  if (!shaped_ || !bitmap || bitmap->Empty()) return inherited::Paint(canvas);
  if (padded_.Empty()) padded_ = Padded(*bitmap, transparent_);
  canvas.StretchDraw(DestRect(), padded_);
}

void TfcCustomImageForm::SizeForm(int width, int height) {
  TCustomForm* form = ParentForm(this);
  // Sizes of zero or less are passed over, so the form keeps its last size.
  if (!form || width <= 0 || height <= 0) return;
  form->SetClientWidth(width);
  form->SetClientHeight(height);
}

void TfcCustomImageForm::SetPicture(const TPersistent& picture) {
  GetPicture().Assign(picture);
  // Only the size follows here. The outline stays until BuildRegion is called.
  SizeForm(GetPicture().Width(), GetPicture().Height());
}

void TfcCustomImageForm::SetBounds(int left, int top, int width, int height) {
  inherited::SetBounds(left, top, width, height);
  // A changed picture gets here through the base class's PictureChanged: with AutoSize, assigning
  // a bitmap of 300 by 200 gives the form that client area.
  if (AutoSize()) SizeForm(width, height);
}

// --- Shape ---------------------------------------------------------------------------------------------------------

namespace {

constexpr int HeaderBytes = 32, RectBytes = 16;
// Coordinates that are read may reach 16384 either way, which also limits how many rows
// RegionOfBands has to walk through.
constexpr int Farthest = 1 << 14;  // no window is larger

// `rects` are bands from top to bottom, as those of a region are.
TRegion RegionOfBands(const std::vector<TRect>& rects, TPoint moved = {}) {
  TRegion region;
  for (auto band = rects.begin(), end = band; band != rects.end(); band = end) {
    // A band is a stretch of rectangles with the same Top. Its height is taken from the first, so
    // they must share Bottom as well. {0, 0, 10, 2} and {20, 0, 30, 2} make rows 0 and 1, each
    // with the runs 0 to 10 and 20 to 30.
    end = std::find_if(band, rects.end(), [&](const TRect& rect) { return rect.Top != band->Top; });
    for (int row = band->Top; row < band->Bottom; ++row)
      for (auto run = band; run != end; ++run) region.AddRun(row + moved.Y, run->Left + moved.X, run->Right + moved.X);
  }
  return region;
}

std::string RegionBytes(const TRegion& region) {
  std::string bytes;
  const auto put = [&](std::initializer_list<int> numbers) {
    for (const int number : numbers)
      for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(number >> shift);
  };
  // An empty region is the number 0 alone, which reads back as empty and so makes Loaded turn to
  // the picture.
  if (region.Empty()) return put({0}), bytes;
  const int count = static_cast<int>(region.Rects().size());
  const TRect all = region.Bounds();
  // The first number leaves itself out: two rectangles give 32 + 2 * 16 = 64, and the whole string
  // has 68 bytes.
  put({HeaderBytes + count * RectBytes, HeaderBytes, 1, count, count * RectBytes});
  put({all.Left, all.Top, all.Right, all.Bottom});
  for (const TRect& rect : region.Rects()) put({rect.Left, rect.Top, rect.Right, rect.Bottom});
  return bytes;
}

TRegion RegionOfBytes(std::string_view bytes) {
  const auto need = [](bool sound) {
    if (!sound) throw EReadError("The window's shape is damaged");
  };
  const auto take = [&] {
    need(bytes.size() >= 4);
    std::uint32_t number = 0;
    // Goes from the highest byte down to the lowest: 36, 1, 0, 0 becomes 256 + 36 = 292.
    for (std::size_t i = 4; i-- > 0;) number = number << 8 | static_cast<std::uint8_t>(bytes[i]);
    bytes.remove_prefix(4);
    return static_cast<int>(number);
  };
  const int size = take();
  if (size == 0) return {};
  // The size has to be compared first, as each take() shortens bytes; && keeps that order.
  need(size == std::ssize(bytes) && take() == HeaderBytes && take() == 1);
  const int count = take();
  // Multiplied in 64 bits, because a damaged count such as 1 << 28 would overflow an int.
  need(std::int64_t{count} * RectBytes == size - HeaderBytes);
  for (int i = 0; i < 5; ++i) take();  // what follows from the rectangles
  std::vector<TRect> rects;
  for (TRect last{0, -Farthest, 0, -Farthest}; !bytes.empty(); rects.push_back(last)) {
    // Inside braces the calls run from left to right, so the numbers land in the sides they were
    // written from.
    const TRect rect{take(), take(), take(), take()};
    const bool beside = rect.Top == last.Top && rect.Bottom == last.Bottom && rect.Left >= last.Right;
    // A rectangle must have an area, lie within the limits (* is the part both share), and either
    // continue its band to the right or start at or below the band's end. RegionOfBands relies on
    // this order.
    need(!rect.Empty() && rect * TRect{-Farthest, -Farthest, Farthest, Farthest} == rect &&
         (beside || rect.Top >= last.Bottom));
    last = rect;
  }
  return RegionOfBands(rects);
}

}  // namespace

TRegion TfcCustomImageForm::PictureRegion() const {
  const TBitmap* bitmap = const_cast<TfcCustomImageForm*>(this)->GetPicture().Bitmap();
  return bitmap ? RegionOf(*bitmap, transparent_) : TRegion();
}

void TfcCustomImageForm::Shape(TRegion region) {
  // Has to be noted before the region is moved away. An empty one gives the form no region at all,
  // which is its full rectangle.
  shaped_ = !region.Empty();
  if (TCustomForm* form = ParentForm(this))
    form->SetRegion(shaped_ ? std::make_shared<TRegion>(std::move(region)) : nullptr);
}

void TfcCustomImageForm::BuildRegion() { Shape(PictureRegion()); }

void TfcCustomImageForm::ReleaseRegion() {
  if (shaped_) Shape({});
}

void TfcCustomImageForm::TransformRegion(int x, int y) {
  const TCustomForm* form = ParentForm(this);
  // Starts from the region the form has now, so calls add up: (3, 4) twice moves it by 6 and 8.
  if (form && form->Region()) Shape(RegionOfBands(form->Region()->Rects(), {x, y}));
}

bool TfcCustomImageForm::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "RegionData")) return inherited::ReadUnpublished(name, value);
  // The bytes are read completely before anything is assigned, so a damaged value raises and
  // leaves stored_ as it was.
  stored_ = RegionOfBytes(value.AsText);
  return true;
}

std::vector<std::pair<std::string, TValue>> TfcCustomImageForm::WriteUnpublished() const {
  auto values = inherited::WriteUnpublished();
  TRegion region = PictureRegion();
  if (region.Empty() && shaped_ && Parent() && Parent()->Region()) region = *Parent()->Region();  // as it was read
  values.emplace_back("RegionData", RegionBytes(region));
  return values;
}

// --- Dragging ------------------------------------------------------------------------------------------------------

bool TfcCustomImageForm::StartsDrag(const TInput& input, TCustomForm& form) const {
  // The second press of a double click begins no drag.
  if (input.Kind != ikMouseDown || input.Button != mbLeft || !input.Target || input.Shift.Has(ssDouble)) return false;
  const TWinControl* bar_window = caption_bar_ ? caption_bar_->Parent() : nullptr;
  const TWinControl& around = bar_window ? *bar_window : form;
  // A control without a window, such as a label, is not the target of a press; the window below it
  // is. So it has to be looked up by its place.
  const TControl* at = around.ControlAtPos(around.ScreenToClient(input.Screen), true);
  const bool clickable = at && (at->OnClick || at->Action() || at->OnMouseDown);
  // A press in a child window, such as an edit, has that window as its target and is left to it.
  if (!caption_bar_) return input.Target == &form && !clickable;
  if (input.Target == caption_bar_.Get()) return true;
  const TPoint on_bar = caption_bar_->ScreenToClient(input.Screen);
  return input.Target == bar_window && caption_bar_->ClientRect().Contains(on_bar) && !clickable;
}

void TfcCustomImageForm::HandleMouseMessage(const TMessage& message) {
  if (message.Kind != TMessage::MouseDown || !Parent()) return;
  Observe({ikMouseDown, Parent(), Parent()->ClientToScreen({message.X, message.Y}), message.Button, 0, message.Shift});
}

// Everything is relative to where the drag began, so a form inside another one needs no other arithmetic.
bool TfcCustomImageForm::Observe(const TInput& input) {
  TCustomForm* form = ParentForm(this);
  if (!form || Is(csDestroying)) return false;
  if (StartsDrag(input, *form)) {
    held_ = true;
    dragged_ = false;
    grabbed_ = input.Screen;
    form_at_ = form->BoundsRect().TopLeft();
    form->BringToFront();
    return true;
  }
  if (!held_) return false;
  const bool moves = input.Kind == ikMouseMove && input.Shift.Has(ssLeft);
  if (!moves) {
    // Keys and frames may come between two moves without ending the drag. Anything else that is no
    // move with the left button down ends it.
    held_ = input.Kind == ikKeyDown || input.Kind == ikKeyUp || input.Kind == ikFrame;
    // The release is claimed only if the form has moved, so a plain click still reaches OnMouseUp.
    return input.Kind == ikMouseUp && dragged_;
  }
  const TPoint moved = input.Screen - grabbed_;
  // The distance has to exceed the tolerance. With 5, a move by 5 does nothing and one by 6 moves
  // the form the whole 6 pixels.
  if (std::abs(moved.X) > drag_tolerance_ || std::abs(moved.Y) > drag_tolerance_) {
    dragged_ = true;
    form->SetBounds(form_at_.X + moved.X, form_at_.Y + moved.Y, form->Width(), form->Height());
  }
  return true;
}
