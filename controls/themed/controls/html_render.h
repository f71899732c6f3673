#pragma once

#include <vector>

#include "controls/themed/base/wide_text.h"
#include "platform/core/alignment.h"

// The picture of an <img> stays the handler's.
using TElHTMLImageNeededEvent = TEvent<TObject*, const TElFString&, TBitmap*&>;
using TElHTMLLinkClickEvent = TEvent<TObject*, const TElFString&>;

enum THTMLItemType { hitText, hitSoftBreak, hitBreak, hitPara, hitImage, hitRule, hitListItem, hitListStart };

// What an item takes over from the one before it.
struct TElHTMLFormat {
  TFontStyles Style;
  int FontHeight = -11;
  TColor BgColor = clNone, Color = clWindowText;
  TElFString LinkRef;
  std::string FontName;
  int Indent = 0;
  bool IsLink = false, IsSubscript = false, IsSuperscript = false;
};

// A run of text, a picture, a rule, or a break. A break begins a line, and its size is that of the whole line.
struct TElHTMLItem : TElHTMLFormat {
  THTMLItemType ItemType = hitText;
  TElFString Text{};  // of a picture its source
  int Width = 0, Height = 0;
  TAlignment Align = taLeftJustify;  // of a break
  int Descent = 0;                   // the largest of its line

  bool IsBreak() const { return ItemType != hitText && ItemType != hitImage && ItemType != hitRule; }
};

// The looks that a text begins with, and the text as it was last laid out.
struct TElHTMLData {
  TColor LinkColor = clBlue, Color = clWindowText, BgColor = clNone;
  TFontStyles LinkStyle{fsUnderline}, Style;
  int FontHeight = -11;
  std::string FontName = "MS Sans Serif";

  std::vector<TElHTMLItem> Items;
  int TextWidth = 0, TextHeight = 0;

  void TakeLooks(const TFont& font, TColor link_color, TFontStyles link_style);
  TFont FontOf(const TElHTMLFormat& format) const;
};

// Captions in a little HTML:
//
//   b i u strikeout sub sup     a href     font face name size color bgcolor     img src width height
//   br     p align indent     hr width     ul li     comments     &nbsp; &amp; &#8364; and their like
//
// No text is refused: what is unknown or unfinished is left out. A line wraps at a blank within a run, or before a run.
class TElHTMLRender : public TObject {
 public:
  TElHTMLData& Data() { return data_; }
  const TElHTMLData& Data() const { return data_; }

  // Replaces the items. When OnImageNeeded raises there are none, and an Exception says so.
  void Prepare(const TElFString& text, int max_width, bool auto_wrap);

  // Over what is there. `origin` is the point of the text that shows at the rectangle's corner. With a colour other
  // than clNone to `adjust_from`, all text is made darker or lighter to stand out from it.
  void Draw(TCanvas& canvas, TPoint origin, const TRect& rect, TColor adjust_from = clNone);

  // `point` counts from the rectangle's corner. The item is good until the next Prepare.
  const TElHTMLItem* ItemAt(TPoint point, TPoint origin, const TRect& rect) const;
  bool IsLinkAt(TPoint point, TPoint origin, const TRect& rect, TElFString& href) const;

  TElHTMLImageNeededEvent OnImageNeeded;
  virtual void TriggerImageNeededEvent(const TElFString& source, TBitmap*& image);

 private:
  TElHTMLData data_;
};
