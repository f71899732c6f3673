#pragma once

#include "platform/graphics/image_list.h"
#include "platform/widgets/panels.h"

enum TmeGlyphTypes { gbUp, gbDisabled, gbDown, gbMouseOver };
ENUM_NAMES(TmeGlyphTypes, gbUp, gbDisabled, gbDown, gbMouseOver)
using TmeGlyphTypeSet = TSet<TmeGlyphTypes>;

// The push button of nearly every form: a picture and a caption without a frame. Its pictures are entries of an image
// list, or the cells of a strip of its own. The button always has the size of its content; Constraints limit it.
//
// A click puts ModalResult on the form around the button, takes the focus and then runs OnClick or the action. When
// the control before keeps the focus, because what stands in it is wrong, there is no click and no result. A button
// that answers Escape, or to which Tab does not lead, leaves the focus where it is.
class TmeFocusImage : public TCustomControl {
  CLASS_OF(TmeFocusImage, TCustomControl)
 public:
  explicit TmeFocusImage(TComponent* owner);

  // --- Pictures ----------------------------------------------------------------------------------------------
  TImageList* Images() const { return images_; }
  void SetImages(TImageList* images);
  int ImageIndexUp() const { return index_[gbUp]; }  // -1: none. A number outside the list is ignored
  void SetImageIndexUp(int index) { SetImageIndex(gbUp, index); }
  int ImageIndexDisable() const { return index_[gbDisabled]; }
  void SetImageIndexDisable(int index) { SetImageIndex(gbDisabled, index); }
  int ImageIndexDown() const { return index_[gbDown]; }
  void SetImageIndexDown(int index) { SetImageIndex(gbDown, index); }
  int ImageIndexOver() const { return index_[gbMouseOver]; }
  void SetImageIndexOver(int index) { SetImageIndex(gbMouseOver, index); }

  // A strip of up to four cells, used in place of the image list. Its first one decides how many cells there are.
  TBitmap& Glyph() { return glyph_; }
  int NumGlyphs() const { return num_glyphs_; }
  void SetNumGlyphs(int count);
  TmeGlyphTypeSet GlyphsUsed() const { return glyphs_used_; }  // what the cells are, from the left in this order
  void SetGlyphsUsed(TmeGlyphTypeSet used);                    // ignored when there are fewer cells

  TAlignment GlyphAlign() const { return glyph_align_; }
  void SetGlyphAlign(TAlignment align) { Set(glyph_align_, align); }
  TTextLayout GlyphLayout() const { return glyph_layout_; }
  void SetGlyphLayout(TTextLayout layout) { Set(glyph_layout_, layout); }

  // The picture that the button lies on and shows as its background. Only a TImage is taken.
  TGraphicControl* GraphicOnTopOf() const { return below_; }
  void SetGraphicOnTopOf(TGraphicControl* image);

  // --- Caption -------------------------------------------------------------------------------------------------
  TAlignment CaptionAlign() const { return caption_align_; }
  void SetCaptionAlign(TAlignment align) { Set(caption_align_, align); }
  TTextLayout CaptionLayout() const { return caption_layout_; }
  void SetCaptionLayout(TTextLayout layout) { Set(caption_layout_, layout); }
  bool CaptionShow() const { return caption_show_; }
  void SetCaptionShow(bool value) { Set(caption_show_, value); }
  bool WordWrap() const { return word_wrap_; }
  void SetWordWrap(bool value) { Set(word_wrap_, value); }

  // While the mouse is over the button, or it has the focus, the caption shows in FontFocused, hidden or not.
  TFont& FontFocused() { return font_focused_; }
  bool ShowMouseFocusCaption() const { return show_mouse_caption_; }
  void SetShowMouseFocusCaption(bool value) { Set(show_mouse_caption_, value); }
  bool ShowTabFocusCaption() const { return show_tab_caption_; }
  void SetShowTabFocusCaption(bool value) { Set(show_tab_caption_, value); }
  bool ShowMouseFocus() const { return show_mouse_focus_; }  // a frame
  void SetShowMouseFocus(bool value) { Set(show_mouse_focus_, value); }
  bool ShowTabFocus() const { return show_tab_focus_; }  // a dotted line
  void SetShowTabFocus(bool value) { Set(show_tab_focus_, value); }

  // --- Dialogs -------------------------------------------------------------------------------------------------
  bool Default() const { return default_; }  // answers Enter while no other button has the focus
  void SetDefault(bool value) { default_ = value; }
  bool Cancel() const { return cancel_; }  // answers Escape
  void SetCancel(bool value) { cancel_ = value; }
  int ModalResult() const { return modal_result_; }
  void SetModalResult(int result) { modal_result_ = result; }
  bool Active() const;  // Enter and the space bar are for this button

  std::string Version() const { return "1.7"; }
  void SetVersion(const std::string&) {}

  void Click() override;
  TRole Role() const override { return rlButton; }
  void Notification(TComponent* component, TOperation operation) override;

 protected:
  void Paint(TCanvas& canvas) override;
  void PaintBackground(TCanvas& canvas) override;
  void MouseEnter() override;
  void MouseLeave() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  bool DialogKey(int key, TShiftState shift) override;
  bool DialogChar(char character) override;
  void CharAction(char character) override;
  void DoEnter() override;
  void DoExit() override;
  void FocusGained() override { Invalidate(); }
  void FocusLost() override { Invalidate(); }
  void TextChanged() override;
  void FontChanged() override;

 private:
  template <class T>
  void Set(T& member, T value) {
    if (member == value) return;
    member = value;
    ContentChanged();
  }
  void SetImageIndex(TmeGlyphTypes state, int index);
  void GlyphChanged(TObject*);
  void ContentChanged();

  bool Highlighted() const;  // the caption shows in FontFocused
  TmeGlyphTypes State() const;
  bool HasPicture(TmeGlyphTypes state) const;
  TSize PictureSize() const;  // of one cell
  TSize ContentSize(const TFont& font, bool with_caption) const;
  TRect CellOf(TmeGlyphTypes state) const;
  void PaintPicture(TCanvas& canvas) const;

  TFont font_focused_;
  TBitmap glyph_;
  TImageList* images_ = nullptr;
  TGraphicControl* below_ = nullptr;
  int index_[4] = {-1, -1, -1, -1};
  int num_glyphs_ = 0, modal_result_ = 0;
  TmeGlyphTypeSet glyphs_used_;
  TAlignment glyph_align_ = taLeftJustify, caption_align_ = taRightJustify;
  TTextLayout glyph_layout_ = tlCenter, caption_layout_ = tlCenter;
  bool caption_show_ = true, word_wrap_ = false, default_ = false, cancel_ = false;
  bool show_tab_caption_ = false, show_tab_focus_ = true, show_mouse_caption_ = false, show_mouse_focus_ = true;
  bool mouse_inside_ = false, pressed_ = false, entered_ = false, had_glyph_ = false, clicking_ = false;
};
