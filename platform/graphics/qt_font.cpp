#include <QtGui/QFontDatabase>
#include <QtGui/QFontMetricsF>

#include <cmath>
#include <map>

#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/qt_canvas.h"

PUBLISHED(TFont) {
  PROPERTY(Name);  // all of a font is stored: what a control begins with is its own affair
  PROPERTY(Height);
  UNSTORED(Size);
  PROPERTY(Style);
  PROPERTY(Color);
}

namespace {

const TFontFace* FaceOf(const std::string& name, int height, TFontStyles style) {
  static std::map<std::tuple<std::string, int, std::uint32_t>, std::unique_ptr<TFontFace>> faces;
  auto& face = faces[{LowerCase(name), height, style.Bits()}];
  if (!face) {
    face = std::make_unique<TFontFace>();
    face->Name = name;
    face->Height = height;
    face->Style = style;
  }
  return face.get();
}

// Fonts that the forms name and this system has under another name, or only in another width.
QFont Installed(const std::string& name) {
  struct TSubstitute {
    const char* Name;
    int Percent = QFont::AnyStretch;
  };
  static const std::map<std::string, TSubstitute> substitutes{
      {"comic sans ms", {"Comic Neue"}},         {"arial", {"Liberation Sans"}},
      {"ms sans serif", {"Liberation Sans"}},    {"tahoma", {"Liberation Sans"}},
      {"times new roman", {"Liberation Serif"}}, {"courier new", {"Liberation Mono"}},
      {"arial narrow", {"Liberation Sans", 82}}};
  const auto found = substitutes.find(LowerCase(name));
  const TSubstitute font = found == substitutes.end() ? TSubstitute{name.c_str()} : found->second;
  QFont installed(QString::fromLatin1(font.Name));
  installed.setStretch(font.Percent);
  return installed;
}

class TScreenMeasurer : public TTextMeasurer {
 public:
  TFontMetrics Metrics(const TFontFace& face) override { return face.Metrics(); }
  int Advance(const TFontFace& face, char16_t character) override { return face.Glyph(character).Advance; }
};

TTextMeasurer* measurer = nullptr;

}  // namespace

const QFont& TFontFace::Font() const {
  if (metrics_.Height) return font_;
  font_ = Installed(Name);
  // Neither hinting nor kerning: every width grows in step with the scale, so a finer screen has the same layout.
  font_.setHintingPreference(QFont::PreferNoHinting);
  font_.setKerning(false);
  font_.setBold(Style.Has(fsBold));
  font_.setItalic(Style.Has(fsItalic));
  font_.setPixelSize(std::max(std::abs(Height), 1));
  if (Height > 0) font_.setPixelSize(std::max(static_cast<int>(Height * Height / QFontMetricsF(font_).height()), 1));
  const QFontMetricsF m(font_);
  metrics_.Ascent = static_cast<int>(std::ceil(m.ascent()));
  metrics_.Descent = static_cast<int>(std::ceil(m.descent()));
  metrics_.Height = metrics_.Ascent + metrics_.Descent;
  metrics_.AveCharWidth = static_cast<int>(std::lround(m.averageCharWidth()));
  metrics_.MaxCharWidth = static_cast<int>(std::ceil(m.maxWidth()));
  metrics_.ExternalLeading = static_cast<int>(std::lround(m.leading()));
  raw_ = QRawFont::fromFont(font_);
  return font_;
}

const QRawFont& TFontFace::Raw() const { return Font(), raw_; }
const TFontMetrics& TFontFace::Metrics() const { return Font(), metrics_; }

const TFontFace::TGlyph& TFontFace::Glyph(char16_t character) const {
  TGlyph& glyph = character < glyphs_.size() ? glyphs_[character] : rare_glyphs_[character];
  if (glyph.Advance >= 0) return glyph;
  const QChar text(character);
  quint32 index = 0;
  int count = 1;
  Raw().glyphIndexesForChars(&text, 1, &index, &count);
  glyph.Index = index;
  if (index) {
    QPointF advance;
    Raw().advancesForGlyphIndexes(&index, &advance, 1);
    glyph.Advance = static_cast<int>(std::lround(advance.x() * 64));
  } else {
    glyph.Advance =
        static_cast<int>(std::lround(QFontMetricsF(Font()).horizontalAdvance(text) * 64));  // from another font
  }
  return glyph;
}

TFont::TFont() : face_(FaceOf("Liberation Sans", -14, {})) {}
TFont::TFont(const TFont& other) : face_(other.face_), color_(other.color_) {}

TFont& TFont::operator=(const TFont& other) {
  if (*this == other) return *this;
  face_ = other.face_;
  color_ = other.color_;
  OnChange(this);
  return *this;
}

void TFont::Assign(const TObject& source) {
  auto* other = dynamic_cast<const TFont*>(&source);
  if (!other) return inherited::Assign(source);
  *this = *other;
}

bool TFont::AssignNamed(std::string_view type) {
  struct TNamed {
    std::string_view Type;
    const char* Name;
    int Height;
    TFontStyles Style;
  };
  constexpr const char *comic = "Comic Sans MS", *sans = "Arial";
  static constexpr TNamed types[] = {
      {"title", comic, -24, {fsBold}},  {"heading", comic, -18, {fsBold}}, {"button", comic, -17, {fsBold}},
      {"menu", comic, -16, {fsBold}},   {"caption", comic, -15, {fsBold}}, {"tool", comic, -15, {fsBold}},
      {"column", comic, -13, {fsBold}}, {"reading", sans, -15, {}},        {"text", sans, -14, {}},
      {"strong", sans, -14, {fsBold}},  {"notice", sans, -20, {}},         {"narrow", "Arial Narrow", -14, {}},
      {"small", sans, -12, {}},         {"tiny", sans, -11, {}},           {"sign", comic, -21, {fsBold}},
      {"welcome", comic, -18, {}},      {"splash", comic, -40, {}},        {"version", comic, -12, {}}};
  for (const TNamed& one : types)
    if (SameText(one.Type, type)) return Change(one.Name, one.Height, one.Style), true;
  return false;
}

const std::string& TFont::Name() const { return face_->Name; }
int TFont::Height() const { return face_->Height; }
int TFont::Size() const { return static_cast<int>(std::lround(-Height() * 72.0 / TMetrics::PixelsPerInch)); }
TFontStyles TFont::Style() const { return face_->Style; }
void TFont::SetName(const std::string& name) { Change(name, Height(), Style()); }
void TFont::SetHeight(int height) { Change(Name(), height, Style()); }
void TFont::SetSize(int points) { SetHeight(static_cast<int>(std::lround(-points * TMetrics::PixelsPerInch / 72.0))); }
void TFont::SetStyle(TFontStyles style) { Change(Name(), Height(), style); }

void TFont::Change(const std::string& name, int height, TFontStyles style) {
  const TFontFace* face = FaceOf(name, height, style);
  if (face == std::exchange(face_, face)) return;
  OnChange(this);
}

void TFont::SetColor(TColor color) {
  if (color == std::exchange(color_, color)) return;
  OnChange(this);
}

void SetTextMeasurer(TTextMeasurer* own) { measurer = own; }

TTextMeasurer& TextMeasurer() {
  static TScreenMeasurer screen;
  return measurer ? *measurer : screen;
}

TFontMetrics FontMetrics(const TFont& font) { return TextMeasurer().Metrics(font.Face()); }

int TextWidth(const TFont& font, std::u16string_view text) {
  int width = 0;
  for (char16_t character : text) width += TextMeasurer().Advance(font.Face(), character);
  return (width + 32) / 64;
}

int TextWidth(const TFont& font, std::string_view text) { return TextWidth(font, ToWide(text)); }
