/*
 * Paints a picture behind the content of a client control, through a background function that
 * SetClient hands to that control. Each setter that changes something ends in Changed, which drops
 * the prepared copy of the picture and has the client painted again. PaintBackground then takes
 * the picture from Prepared, masked or in greys if asked for, and either tiles it or puts it in
 * one place within the area that can be scrolled. A list in this file holds the wallpapers that
 * have a client, so that a new one can displace the old. LeaveClient undoes the connection and
 * must run before either side is gone.
 */
#include "controls/chrome/wallpaper.h"

#include <cmath>

#include "controls/chrome/hls_color.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/style.h"
#include "platform/ui/form.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/tree_window.h"

PUBLISHED(TMDIWallpaper) {
  PROPERTY(AutoSizeTile, false);
  PROPERTY(Client, TValue(static_cast<TObject*>(nullptr)));
  PROPERTY(Enabled, true);
  PROPERTY(FitPictureSize, false);
  PROPERTY(GrayMapped, false);
  PROPERTY(Mode, wpTile);
  OBJECT(Picture);
  PROPERTY(TileWidth);
  PROPERTY(TileHeight);
  PROPERTY(Transparent, false);
  PROPERTY(TransparentColor);
  PROPERTY(TransparentMode, tmAuto);
  // Shift comes before Zigzag because SetShift turns the zigzag off: set in the other order, a
  // zigzag would be lost.
  PROPERTY(Shift, 0);
  PROPERTY(ShiftMode, smRows);
  PROPERTY(Zigzag, false);
}

namespace {

// SetClient adds to the list and LeaveClient takes out, so an entry has a client_ that is not
// null.
std::vector<TMDIWallpaper*> wallpapers;  // those that have a client

// The shades go from black over the button face, which stands for the grey 192, to the highlight.
std::vector<TColor> GreyRamp() {
  const THLSColor face = RGBToHLS(ColorToRGB(clBtnFace));
  const int light = RGBToHLS(ColorToRGB(clBtnHighlight)).Luminance;
  std::vector<TColor> ramp;
  for (int i = 0; i < 256; ++i) {
    // Two straight lines that meet at 192: 96 gives half the luminance of the face, 192 exactly
    // that of the face, and 255 that of the highlight, as (255 - 192) / 63 is 1.
    const int luminance =
        i <= 192 ? face.Luminance * i / 192 : face.Luminance + (light - face.Luminance) * (i - 192) / 63;
    ramp.push_back(HLSToRGB(face.Hue, luminance, face.Saturation));
  }
  return ramp;
}

// A picture with a palette keeps the colours in it that are no greys.
TBitmap InGreys(const TBitmap& picture) {
  const std::vector<TColor> ramp = GreyRamp();
  // With a palette it is enough to exchange its greys; the pixels keep their indexes.
  if (!picture.Palette().empty()) {
    TBitmap mapped(picture);
    std::vector<TColor> palette(picture.Palette().begin(), picture.Palette().end());
    for (TColor& color : palette)
      if (const int red = color & 255; color == RGB(red, red, red)) color = ramp[static_cast<std::size_t>(red)];
    SetDIBColors(mapped, palette);
    return mapped;
  }
  // Without a palette each pixel is reduced to one byte, the mean of its three colour bytes, which
  // serves as index into the ramp. The copy with 32 bits gives every pixel four bytes, whatever
  // the format of the picture.
  TBitmap source(picture);
  source.SetPixelFormat(pf32bit);
  TBitmap mapped(picture.Width(), picture.Height(), pf8bit);
  SetDIBColors(mapped, ramp);
  for (int y = 0; y < picture.Height(); ++y) {
    const auto from = std::as_const(source).ScanLine(y);
    const auto to = mapped.ScanLine(y);
    // Adding 1 before dividing by 3 rounds to the nearest: a sum of 32 gives 11, one of 31 gives
    // 10, and the largest, 765, stays at 255.
    for (std::size_t x = 0; x < static_cast<std::size_t>(picture.Width()); ++x)
      to[x] = static_cast<std::uint8_t>((from[4 * x] + from[4 * x + 1] + from[4 * x + 2] + 1) / 3);
  }
  return mapped;
}

const TCustomForm* AsMDIForm(const TWinControl& client) {
  const auto* form = dynamic_cast<const TCustomForm*>(&client);
  return form && form->FormStyle() == fsMDIForm ? form : nullptr;
}

// Answers where a form has its inner windows: what its bars leave free. Scroll bars count as room, so that the picture
// stays where it is when they come and go.
TRect RoomForWindows(const TCustomForm& form) {
  TRect room = form.ClientRect();
  // Several bars at one edge may come in any order, as the innermost edge wins. A hidden bar takes
  // no room.
  for (const TControl* bar : form.Controls()) {
    if (!bar->Visible()) continue;
    const TRect at = bar->BoundsRect();
    if (bar->Align() == alTop) room.Top = std::max(room.Top, at.Bottom);
    if (bar->Align() == alBottom) room.Bottom = std::min(room.Bottom, at.Top);
    if (bar->Align() == alLeft) room.Left = std::max(room.Left, at.Right);
    if (bar->Align() == alRight) room.Right = std::min(room.Right, at.Left);
  }
  // A visible scroll bar has taken its width from the client area, which is given back here: the
  // vertical one at the right, the horizontal one at the bottom.
  auto shows = [](const TScrollRange& range) { return range.Always || range.Max >= range.Page; };
  if (shows(form.VertScrollBar())) room.Right += TMetrics::ScrollBar;
  if (shows(form.HorzScrollBar())) room.Bottom += TMetrics::ScrollBar;
  return room;
}

// How far the tiles of a form with windows inside have moved: its scroll bars count in steps of 8 pixels.
TPoint ScrollDelta(const TCustomForm& form) {
  // Negative, because scrolling forward moves the content up and to the left: position 1 moves the
  // tiles by -8.
  return {-8 * form.HorzScrollBar().Position, -8 * form.VertScrollBar().Position};
}

// The pixels of one step of the vertical scroll bar.
int RowHeight(const TWinControl& client) {
  // Lists and trees scroll down by whole rows; for other controls a step counts as one pixel.
  if (auto* list = dynamic_cast<const TCustomListBox*>(&client)) return list->ItemHeight();
  if (auto* tree = dynamic_cast<const TCustomTreeWindow*>(&client)) return tree->ItemHeight();
  return 1;
}

// The client area with everything that can be scrolled into it.
TRect ScrolledClientRect(const TWinControl& client) {
  if (const TCustomForm* form = AsMDIForm(client)) return RoomForWindows(*form);
  TRect rect = client.ClientRect();
  auto* scrolling = dynamic_cast<const TScrollingWinControl*>(&client);
  if (!scrolling) return rect;
  const TScrollRange &across = scrolling->HorzScrollBar(), &down = scrolling->VertScrollBar();
  // Max is the last position, hence the 1 added. With rows of 23 pixels, Max 5 and Position 3, a
  // shorter client gets an area 138 high that begins at -69. Across, the steps are pixels.
  rect.Right = std::max(rect.Right, across.Max + 1);
  const int row = RowHeight(client);
  rect.Bottom = std::max(rect.Bottom, (down.Max + 1) * row);
  return rect.Moved(-across.Position, -down.Position * row);
}

}  // namespace

TMDIWallpaper::TMDIWallpaper(TComponent* owner) : TComponent(owner) {
  // Changes made directly through Picture() also arrive here, not just those by SetPicture.
  picture_.OnChange = {this, &TMDIWallpaper::PictureChanged};
}

// --- The client ------------------------------------------------------------------------------------------------

void TMDIWallpaper::SetClient(TWinControl* client) {
  // Setting the same client again is no error, even at runtime, because this comes before the
  // check.
  if (client == client_) return;
  if (!Is(csLoading) && !Is(csDesigning) && !Is(csDestroying))
    throw EMDIWallpaper("Cannot change a TMDIWallpaper's Client property at runtime.");
  LeaveClient();
  if (!client) return;
  // Goes through a copy of the list, since LeaveClient erases from the list itself and would upset
  // the loop.
  for (TMDIWallpaper* other : std::vector(wallpapers))
    if (other->client_ == client) other->LeaveClient();
  client_ = client;
  wallpapers.push_back(this);
  // Asks for word of the client's end, which Notification answers with LeaveClient; otherwise
  // client_ would point to a control that is gone.
  client->FreeNotification(this);
  // The function holds a plain pointer to this wallpaper, so LeaveClient has to take it back
  // before the wallpaper ends.
  client->SetBackground([this](TWinControl& control, TCanvas& canvas) { return PaintBackground(control, canvas); });
}

// May be called at any time and more than once: without a client it does nothing. A client that is
// itself being destroyed is not touched any more, just forgotten.
void TMDIWallpaper::LeaveClient() {
  if (!client_) return;
  if (!client_->Is(csDestroying)) client_->SetBackground(nullptr);
  client_ = nullptr;
  std::erase(wallpapers, this);
}

// Lets go of the client while the wallpaper is still whole, so that no painting can reach a half
// destroyed one.
void TMDIWallpaper::BeforeDestruction() {
  LeaveClient();
  inherited::BeforeDestruction();
}

void TMDIWallpaper::Notification(TComponent* component, TOperation operation) {
  inherited::Notification(component, operation);
  if (operation == opRemove && component == client_) LeaveClient();
}

bool TMDIWallpaper::ClientIsOwnerForm() const {
  return client_ && client_ == Owner() && dynamic_cast<TCustomForm*>(client_);
}

bool TMDIWallpaper::ReadUnpublished(std::string_view name, const TValue& value) {
  if (!SameText(name, "ClientIsOwnerForm")) return inherited::ReadUnpublished(name, value);
  // Takes the word yes or a number other than 0. Any other value is accepted too, but leaves the
  // client as it is.
  const bool yes = value.Kind == TValue::Word ? SameText(value.AsText, "yes") : value.AsInteger != 0;
  if (auto* form = yes ? dynamic_cast<TCustomForm*>(Owner()) : nullptr) SetClient(form);
  return true;
}

// Counterpart of ReadUnpublished: writes the entry that is read back there.
std::vector<std::pair<std::string, TValue>> TMDIWallpaper::WriteUnpublished() const {
  auto all = inherited::WriteUnpublished();
  if (ClientIsOwnerForm()) all.emplace_back("ClientIsOwnerForm", TValue::OfWord("yes"));
  return all;
}

bool TMDIWallpaper::Stores(std::string_view property) const {
  // A form is not written as Client; if it owns the wallpaper, WriteUnpublished names it instead.
  if (property == "Client") return !dynamic_cast<TCustomForm*>(client_);
  // In tmAuto the colour is worked out from the picture. Written down, it would come back as a
  // fixed one.
  if (property == "TransparentColor") return TransparentMode() == tmFixed;
  if (property == "TileWidth" || property == "TileHeight") return !auto_size_tile_ && tile_.Width > 0;
  return inherited::Stores(property);
}

// --- Settings --------------------------------------------------------------------------------------------------

void TMDIWallpaper::SetPicture(const TPersistent* picture) {
  if (picture)
    picture_.Assign(*picture);
  else
    picture_.Clear();
}

void TMDIWallpaper::Changed() {
  // The copy must go before the client paints again, or Prepared would hand out the old picture.
  prepared_.reset();
  if (client_) client_->Invalidate();
}

void TMDIWallpaper::PictureChanged(TObject*) {
  const TSize size{picture_.Width(), picture_.Height()};
  // Keeps the tile at least as large as the picture, which PaintTiles relies on when it divides by
  // the tile's sides. If one side is too small, both are taken from the picture; a larger tile
  // stays unless it is to fit exactly. An empty picture leaves the tile as it was.
  if (tile_.Width < size.Width || tile_.Height < size.Height || (auto_size_tile_ && !picture_.Empty())) tile_ = size;
  Changed();
}

void TMDIWallpaper::SetAutoSizeTile(bool value) {
  auto_size_tile_ = value;
  PictureChanged(nullptr);
}

void TMDIWallpaper::SetTileWidth(int width) {
  // While the tile follows the picture, a width from outside is ignored; otherwise the picture's
  // width is the least.
  if (!auto_size_tile_) Set(tile_.Width, std::max(width, picture_.Width()));
}

void TMDIWallpaper::SetTileHeight(int height) {
  if (!auto_size_tile_) Set(tile_.Height, std::max(height, picture_.Height()));
}

void TMDIWallpaper::SetShift(int shift) {
  // Does not go through Set, because the same shift still has to end a zigzag and repaint.
  zigzag_ = false;
  shift_ = shift;
  Changed();
}

void TMDIWallpaper::SetTransparentMode(TTransparentMode mode) {
  // The mode is not stored but follows from the colour. Going to tmFixed therefore pins the colour
  // that applies now, and going to tmAuto stores clDefault.
  if (mode != TransparentMode()) SetTransparentColor(mode == tmFixed ? TransparentColor() : clDefault);
}

TColor TMDIWallpaper::TransparentColor() const {
  if (transparent_color_ != clDefault) return ColorToRGB(transparent_color_);
  const TBitmap* bitmap = picture_.Bitmap();
  if (!bitmap || bitmap->Empty()) return clDefault;
  return bitmap->PixelFormat() == pf1bit ? clWhite : bitmap->Pixel(0, bitmap->Height() - 1);
}

// --- Painting --------------------------------------------------------------------------------------------------

const TGraphic& TMDIWallpaper::Prepared() {
  const TGraphic& graphic = *picture_.Graphic();
  // A JPEG is not masked, so without grey shades it is painted straight from the original, with no
  // copy.
  const bool masked = transparent_ && !dynamic_cast<const TJPEGImage*>(&graphic);
  if (!masked && !gray_mapped_) return graphic;
  // The system colours are part of what the copy depends on: if they have changed since, it is
  // made anew.
  const std::pair shades{ColorToRGB(clBtnFace), ColorToRGB(clBtnHighlight)};
  if (prepared_ && shades_ == shades) return *prepared_;

  TBitmap picture;
  picture.Assign(graphic);
  // The mask is set while the picture still has its own colours, as the transparent colour may no
  // longer be found among the greys. The grey version is then drawn through that mask onto a
  // cleared bitmap.
  if (masked) picture.SetTransparentColor(TransparentColor());
  if (gray_mapped_) {
    TBitmap grey = TBitmap::Clear(picture.Width(), picture.Height());
    grey.Canvas()->DrawMasked(0, 0, InGreys(picture), picture.Mask());
    picture = grey;
  }
  shades_ = shades;
  // The reference holds until the next Changed or the next rebuilding, so callers should use it at
  // once.
  return prepared_.emplace(picture);
}

bool TMDIWallpaper::PaintBackground(TWinControl& client, TCanvas& canvas) {
  // False tells the client that nothing has been painted here.
  if (!enabled_ || picture_.Empty()) return false;
  const TGraphic& picture = Prepared();
  // The colour goes first, since it has to show through masked pixels and around a picture that
  // does not fill the area.
  canvas.FillRect(client.ClientRect(), client.Color());
  const TRect area = ScrolledClientRect(client);
  const TCustomForm* frame = AsMDIForm(client);
  // Only tiles move with the scroll bars of a form with windows inside; a single picture keeps its
  // place in the room between the bars.
  if (mode_ == wpTile)
    PaintTiles(canvas, client.ClientRect(), area.TopLeft() + (frame ? ScrollDelta(*frame) : TPoint{}), picture);
  else
    canvas.StretchDraw(PlaceOf(area, picture), picture);
  return true;
}

TRect TMDIWallpaper::PlaceOf(const TRect& area, const TGraphic& picture) const {
  if (mode_ == wpStretch) return area;
  int width = picture.Width(), height = picture.Height();
  if (fit_) {
    // The smaller ratio lets both sides fit: 20 x 10 in 100 x 80 has the ratios 5 and 8, and
    // becomes 100 x 50. PaintBackground has already turned away empty pictures, so neither
    // division is by zero.
    const double scale = std::min(double(area.Width()) / width, double(area.Height()) / height);
    width = static_cast<int>(std::lrint(width * scale));
    height = static_cast<int>(std::lrint(height * scale));
  }
  // Starts in the middle both ways; a mode then overrides the direction it names, so wpTop stays
  // centred across and wpCenter keeps both.
  int x = area.Left + (area.Width() - width) / 2, y = area.Top + (area.Height() - height) / 2;
  if (mode_ == wpTopLeft || mode_ == wpLeft || mode_ == wpBottomLeft) x = area.Left;
  if (mode_ == wpTopRight || mode_ == wpRight || mode_ == wpBottomRight) x = area.Right - width;
  if (mode_ == wpTopLeft || mode_ == wpTop || mode_ == wpTopRight) y = area.Top;
  if (mode_ == wpBottomLeft || mode_ == wpBottom || mode_ == wpBottomRight) y = area.Bottom - height;
  return TRect::Of(x, y, width, height);
}

namespace {

// The rest of a division that is never negative.
int Rest(int number, int by) { return (number % by + by) % by; }

}  // namespace

// The lines of tiles count from the top left corner of all that can be scrolled, so a scrolled pattern stays in step.
void TMDIWallpaper::PaintTiles(TCanvas& canvas, const TRect& client, TPoint scrolled, const TGraphic& picture) const {
  // Rows and columns share one loop: along runs within a line of tiles, across from one line to
  // the next, and for columns X and Y change places.
  const bool rows = shift_mode_ == smRows;
  const int along = rows ? tile_.Width : tile_.Height, across = rows ? tile_.Height : tile_.Width;
  const int start_along = rows ? scrolled.X : scrolled.Y, start_across = rows ? scrolled.Y : scrolled.X;
  const int end_along = rows ? client.Right : client.Bottom, end_across = rows ? client.Bottom : client.Right;
  const TPoint margin{(tile_.Width - picture.Width()) / 2, (tile_.Height - picture.Height()) / 2};

  int line = -start_across / across;
  for (int at = start_across + line * across; at < end_across; at += across, ++line) {
    const int moved = zigzag_ ? line % 2 * (along / 2) : Rest(line * shift_, along);
    // Begins up to one tile before the edge, so that a tile cut off there is painted too. A move
    // of 20 with tiles of 30 starts at -10.
    for (int to = Rest(start_along + moved, along) - along; to < end_along; to += along) {
      const TPoint corner = (rows ? TPoint{to, at} : TPoint{at, to}) + margin;
      if (canvas.Visible(TRect::Of(corner.X, corner.Y, picture.Width(), picture.Height())))
        canvas.Draw(corner.X, corner.Y, picture);
    }
  }
}
