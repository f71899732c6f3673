/*
 * Assembles a small Windows module in memory, whose one section is a tree of resources, and puts
 * it through the theme manager as a style. Scheme texts, name lists and pictures collect in the
 * Resources map; Bytes lays that map out as a file image, Write stores it in a temporary file and
 * Load opens that. Bytes reads the map as it stands at the call, so changes must come before it.
 * At the end, a seed decides how a copy of the sample is spoiled before a manager loads and draws
 * it.
 */
#include "controls/themed/styles/style_testing.h"

#include <cstring>
#include <random>

#include "controls/themed/base/stream_tools.h"
#include "controls/themed/styles/style_file.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

using namespace themed;

namespace {

constexpr std::uint32_t SectionAddress = 0x1000, FileBlock = 0x200, Indirect = 0x80000000;

// Overwrites `size` bytes in place and does not grow the string, so at + size must not pass its
// end. Taking the low bytes of `value` relies on a little-endian machine.
void Put(std::string& bytes, std::size_t at, std::size_t value, std::size_t size = 4) {
  std::memcpy(&bytes[at], &value, size);
}

std::size_t RoundedUp(std::size_t size, std::size_t step) { return (size + step - 1) / step * step; }

// Gives back an offset, not a pointer, since later appends may move the string's memory. The
// padding makes the length a multiple of 4, so the next piece starts aligned.
std::size_t Append(std::string& bytes, const std::string& more) {
  const std::size_t at = bytes.size();
  bytes += more;
  bytes.resize(RoundedUp(bytes.size(), 4));
  return at;
}

std::string WideBytes(std::string_view text) { return std::string(BytesOfWide(ToWide(text))); }

// Appends a directory, entries with names before those with numbers, and by `below` what each stands for.
template <class T, class Below>
std::size_t AppendDirectory(std::string& tree, const std::map<std::string, T>& entries, Below below) {
  // The header and the 8-byte entries are reserved before anything else, because names and lower
  // levels are appended behind them while the entries are being filled in.
  const std::size_t directory = Append(tree, std::string(16 + 8 * entries.size(), 0));
  std::size_t entry = directory + 16;
  for (const bool numbered : {false, true}) {
    std::size_t count = 0;
    for (const auto& [name, content] : entries) {
      if (name.starts_with('#') != numbered) continue;
      // A key such as "#2" is the number 2. Another key is stored as text behind its 16-bit
      // length, and the high bit says that the entry holds an offset. The length is written as one
      // byte and a zero, so a name must stay below 256 characters.
      const std::size_t id = numbered ? StrToInt(name.substr(1))
                                      : Indirect | Append(tree, std::string{char(name.size()), 0} + WideBytes(name));
      const std::size_t target = below(content);
      Put(tree, entry, id), Put(tree, entry + 4, target);
      entry += 8, ++count;
    }
    Put(tree, directory + (numbered ? 14 : 12), count, 2);
  }
  // The same bit tells the entry one level up that a directory follows; a leaf comes back without
  // it.
  return Indirect | directory;
}

// Frames side by side, each a face in a rim, with magenta corners.
TBitmap Frames(int count, int size, TColor (*face)(int state)) {
  TBitmap strip(count * size, size, pf24bit);
  for (int i = 0; i < count; ++i) {
    const TRect frame = TRect::Of(i * size, 0, size, size);
    strip.Canvas()->FillRect(frame, TTestStyle::Rim);
    strip.Canvas()->FillRect(frame.Shrunk(1), face(i + 1));
    for (const int x : {frame.Left, frame.Right - 1})
      for (const int y : {0, size - 1}) strip.SetPixel(x, y, clFuchsia);
  }
  return strip;
}

// ImageCount has to agree with the strips that Sample draws: 5 frames for the button, 12 for the
// box. The file Tan\button.bmp is the resource TAN_BUTTON_BMP there.
constexpr char SampleParts[] = R"(
[Button.PushButton]
BgType = ImageFile
ImageFile = Tan\button.bmp
ImageCount = 5
SizingMargins = 2, 2, 2, 2
ContentMargins = 3, 3, 3, 3
Transparent = True
TextColor = 110 20 20

[Button.PushButton(Disabled)]
TextColor = 140 130 120

[Button.CheckBox]
BgType = ImageFile
ImageFile = Tan\box.bmp
ImageCount = 12
SizingType = TrueSize
Transparent = True

[Progress]
BgType = ImageFile

[Progress.Bar]
ImageFile = Tan\track.bmp
SizingMargins = 1, 1, 1, 1
Transparent = True

[Progress.BarVert]
ImageFile = Tan\soft.bmp
SizingMargins = 1, 1, 1, 1

[Progress.Chunk]
ImageFile = Tan\chunk.bmp
SizingType = Tile
Transparent = True
)";

// Letter i stands for LetterColors[i], so both must keep the same order and length.
constexpr std::string_view Letters = "rgbymk.";
constexpr TColor LetterColors[] = {clRed, clLime, clBlue, clYellow, clFuchsia, clBlack, clWhite};

}  // namespace

// The lists match by position: the first colour name goes with the first entry of FILERESNAMES,
// which names the text resource of that scheme.
TTestStyle::TTestStyle(const std::string& scheme) {
  SetText("THEMES_INI", "[Documentation]\nDisplayName=Saddlery\n");
  SetNames("COLORNAMES", {"Tan"});
  SetNames("SIZENAMES", {"NormalSize"});
  SetNames("FILERESNAMES", {"TAN_INI"});
  SetText("TAN_INI", scheme);
}

TTestStyle::~TTestStyle() {
  if (!file_.empty()) DeleteFile(file_);
}

std::unique_ptr<TTestStyle> TTestStyle::Sample() {
  auto style = std::make_unique<TTestStyle>(std::string("[SysMetrics]\nBtnFace = 226 208 176\n") + SampleParts);
  style->SetNames("COLORNAMES", {"Tan", "Pine"});
  style->SetNames("FILERESNAMES", {"TAN_INI", "PINE_INI"});
  style->SetText("PINE_INI",
                 "[SysMetrics]\nBtnFace = 190 214 196\n[Button.PushButton]\nBgType = BorderFill\n"
                 "FillColor = 60 140 80\n");

  style->SetPicture("TAN_BUTTON_BMP", Frames(5, 9, ButtonFace));
  // Frames 0 to 3 stay plain, 4 to 7 get a 9 by 9 square and 8 to 11 a bar 9 wide and 3 high.
  // Frame 4 begins at x = 68, so its square covers 72 to 80.
  TBitmap boxes = Frames(12, 17, BoxFace);
  for (int i = 4; i < 12; ++i)
    boxes.Canvas()->FillRect(TRect::Of(17 * i + 4, i < 8 ? 4 : 7, 9, i < 8 ? 9 : 3), ChunkColor);
  boxes.SetPixelFormat(pf8bit);
  style->SetPicture("TAN_BOX_BMP", boxes);

  TBitmap track = TBitmap::Clear(5, 5);  // its corners have no opacity
  for (const TRect& rim : {TRect{1, 0, 4, 5}, TRect{0, 1, 5, 4}}) track.Canvas()->FillRect(rim, Rim);
  track.Canvas()->FillRect({1, 1, 4, 4}, TrackColor);
  style->SetPicture("TAN_SOFT_BMP", track);
  style->SetPicture("TAN_TRACK_BMP", Frames(1, 5, [](int) { return TrackColor; }));

  TBitmap chunk(8, 4, pf24bit);
  chunk.Canvas()->FillRect({0, 0, 8, 4}, clFuchsia);
  chunk.Canvas()->FillRect({0, 0, 6, 4}, ChunkColor);
  chunk.SetPixelFormat(pf4bit);
  style->SetPicture("TAN_CHUNK_BMP", chunk);
  return style;
}

void TTestStyle::SetText(const std::string& name, const std::string& text) {
  Resources["TEXTFILE"][name] = WideBytes(ReplaceText(text, "\n", "\r\n"));
}

// Each name ends with a zero and one more ends the list: Tan and Pine become "Tan\0Pine\0\0", ten
// characters.
void TTestStyle::SetNames(const std::string& type, const std::vector<std::string>& names) {
  std::string list;
  for (const std::string& name : names) list += name + '\0';
  Resources[type]["#1"] = WideBytes(list + '\0');
}

void TTestStyle::SetPicture(const std::string& name, const TBitmap& picture) {
  std::string& resource = Resources["#2"][name];
  if (picture.PixelFormat() != pf32bit) {
    TMemoryStream file;
    picture.SaveToStream(file);
    // A bitmap resource begins with the info header, so the 14 bytes of the file header are cut
    // off.
    resource = file.Bytes().substr(14);
    return;
  }
  resource.assign(40, 0);
  Put(resource, 0, 40), Put(resource, 4, picture.Width()), Put(resource, 8, picture.Height());
  Put(resource, 12, 1, 2), Put(resource, 14, 32, 2);
  // A positive height in the header means that the bottom row comes first. Rows of 4-byte pixels
  // need no padding.
  for (int y = picture.Height() - 1; y >= 0; --y)
    resource.append(picture.ScanLine(y).begin(), picture.ScanLine(y).end());
}

std::string TTestStyle::Bytes(bool with_64_bits) const {
  std::string tree;
  AppendDirectory(tree, Resources, [&](const auto& names) {
    return AppendDirectory(tree, names, [&](const std::string& content) {
      return AppendDirectory(tree, std::map<std::string, std::string>{{"#1033", content}}, [&](const std::string&) {
        // A leaf is 16 bytes that point to the content. Its address counts from the start of the
        // loaded module, unlike the directory offsets, which count from the start of the tree. The
        // size leaves out the padding.
        const std::size_t leaf = Append(tree, std::string(16, 0)), data = Append(tree, content);
        Put(tree, leaf, SectionAddress + data), Put(tree, leaf + 4, content.size());
        return leaf;
      });
    });
  });

  // With 64 bits the tables begin at 200 instead of 184, and the 40-byte section header ends at
  // 368 instead of 352. Both fit into the first block of 512 bytes.
  constexpr std::size_t head = 0x40, optional = head + 24;
  const std::size_t tables = optional + (with_64_bits ? 112 : 96), section = tables + 16 * 8;
  std::string file(FileBlock, 0);
  file.replace(0, 2, "MZ"), Put(file, 0x3C, head), file.replace(head, 2, "PE");
  Put(file, head + 4, with_64_bits ? 0x8664 : 0x14C, 2), Put(file, head + 6, 1, 2);
  Put(file, head + 20, section - optional, 2), Put(file, head + 22, 0x2002, 2);
  Put(file, optional, with_64_bits ? 0x20B : 0x10B, 2);
  Put(file, optional + 32, SectionAddress), Put(file, optional + 36, FileBlock);
  Put(file, optional + 56, SectionAddress + RoundedUp(tree.size(), SectionAddress));
  Put(file, optional + 60, FileBlock), Put(file, optional + 68, 2, 2);
  Put(file, tables - 4, 16), Put(file, tables + 16, SectionAddress), Put(file, tables + 20, tree.size());
  file.replace(section, 5, ".rsrc");
  Put(file, section + 8, tree.size()), Put(file, section + 12, SectionAddress);
  // Padded only now, after the true size went into the table and the section header. The size
  // written next is the one in the file, a whole number of blocks.
  tree.resize(RoundedUp(tree.size(), FileBlock));
  Put(file, section + 16, tree.size()), Put(file, section + 20, FileBlock), Put(file, section + 36, 0x40000040);
  return file + tree;
}

const std::string& TTestStyle::Write(const std::string& bytes) {
  // The name is made once. A later call overwrites the same file, so a reference handed out before
  // stays valid but stands for the new bytes.
  if (file_.empty()) file_ = TempFileName() + "\xC3\x81.msstyles";  // with a byte that is no character here
  TFileStream(file_, fmCreate).WriteAll(bytes);
  return file_;
}

std::unique_ptr<TThemeManager> TTestStyle::Load() {
  auto manager = std::make_unique<TWindowsXPThemeManager>();
  manager->LoadTheme(File());
  manager->Activate({});
  return manager;
}

// Needs at least one row, all rows as long as the first, and only characters of Letters. The '?'
// of RowsOf is not among them.
TBitmap Sketch(const std::vector<std::string>& rows) {
  TBitmap picture(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()), pf24bit);
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x) picture.SetPixel(x, y, LetterColors[Letters.find(rows[y][x])]);
  return picture;
}

std::vector<std::string> RowsOf(const TBitmap& picture) {
  std::vector<std::string> rows(picture.Height(), std::string(picture.Width(), '?'));
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x)
      for (std::size_t i = 0; i < Letters.size(); ++i)
        if (picture.Pixel(x, y) == LetterColors[i]) rows[y][x] = Letters[i];
  return rows;
}

// --- Damage ----------------------------------------------------------------------------------------------------------

namespace {

using TDice = std::mt19937;
constexpr int OddNumbers[] = {0,  1,  2,  3,   5,     8,  12, 16,         24,
                              32, 40, 96, 255, 16384, -1, -7, 0x7FFFFFFF, -0x7FFFFFFF - 1};

template <class List>
auto OneOf(const List& list, TDice& dice) {
  // The list must not be empty. A plain remainder gives the same choice with every standard
  // library, which the standard's distributions do not promise.
  return std::data(list)[dice() % std::size(list)];
}

void Damage(std::string& bytes, TDice& dice) {
  for (unsigned count = 1 + dice() % 4; count > 0 && bytes.size() > 4; --count) {
    // The limits 40 and 1024 make hits near the start more frequent. `at` is at most size - 4, so
    // four bytes fit: in 100 bytes `reach` is at most 97 and `at` at most 96.
    const std::size_t reach = std::min<std::size_t>(bytes.size() - 3, OneOf(std::array{40, 1024, 1 << 20}, dice));
    const std::size_t at = dice() % reach, way = dice() % 16;
    // One throw in 16 cuts the bytes off, seven change one byte, and eight write an odd number,
    // half of those 2 bytes long and half 4.
    if (way == 0) bytes.resize(at);
    if (way > 0 && way < 8) bytes[at] = static_cast<char>(dice());
    if (way >= 8) Put(bytes, at & ~std::size_t{1}, OneOf(OddNumbers, dice), way % 2 ? 2 : 4);
  }
}

std::string WildSection(const std::string& name, TDice& dice) {
  std::string text = "[" + name + "]\n";
  const auto some = [&](const auto& table, auto value) {
    for (const TThemeProperty& property : table)
      if (dice() % 2) text += std::string(property.Name) + "=" + value() + "\n";
  };
  const auto numbers = [&](int count, const char* separator) {
    // `count` and `separator` are copied because the closure is called after `numbers` has
    // returned.
    return [&dice, count, separator] {
      std::string all = IntToStr(OneOf(OddNumbers, dice));
      for (int i = 1; i < count; ++i) all += separator + IntToStr(OneOf(OddNumbers, dice));
      return all;
    };
  };
  const auto words = [&](std::vector<const char*> list) { return [&dice, list] { return OneOf(list, dice); }; };
  some(BoolProperties, words({"true", "false"}));
  some(ColorProperties, numbers(3, " "));
  some(IntProperties, numbers(1, ""));
  some(MarginsProperties, numbers(4, ","));
  some(SizeProperties, numbers(2, ","));
  some(FilenameProperties, words({"tan_button_bmp", "tan_box_bmp", "tan_soft_bmp", "tan_chunk_bmp", "none"}));
  const auto choose = [&](const char* property, std::vector<const char*> list) {
    some(std::array{TThemeProperty{property, 0}}, words(list));
  };
  choose("BgType", {"imagefile", "borderfill"});
  choose("BorderType", {"rect", "roundrect", "ellipse"});
  choose("FillType", {"solid", "vertgradient", "horzgradient"});
  choose("SizingType", {"stretch", "tile", "truesize"});
  choose("GlyphType", {"imageglyph"});
  choose("ImageLayout", {"vertical"});
  choose("ImageSelectType", {"dpi", "size"});
  choose("HAlign", {"left", "right"});
  return text + "CaptionFont=Arial," + numbers(1, "")() + "\n";
}

template <class F>
bool Succeeds(F call) {
  try {
    return call(), true;
  } catch (const Exception&) {
    return false;
  }
}

void AskEverything(TTheme& theme, int part, TDice& dice) {
  TBitmap paper(40, 30);
  const auto canvas = paper.Canvas();
  for (const int state : {0, 2, 4, 12}) {
    // Corners lie from -10 to 9 and sizes start at -3, so rectangles reach over the edges of the
    // paper or are empty or inverted.
    const TRect rect =
        TRect::Of(int(dice() % 20) - 10, int(dice() % 20) - 10, int(dice() % 60) - 3, int(dice() % 40) - 3);
    TRect other;
    TSize size;
    theme.DrawThemeBackground(*canvas, part, state, rect, nullptr);
    theme.GetThemeBackgroundExtent(canvas.get(), part, state, rect, other);
    theme.GetThemeBackgroundContentRect(canvas.get(), part, state, rect, other);
    theme.DrawThemeBackground(*canvas, part, state, other * TRect{-100, -100, 100, 100}, nullptr);
    theme.DrawThemeText(*canvas, part, state, u"Hay", 0, 0, other);
    for (const TThemeSize kind : {TS_MIN, TS_TRUE}) theme.GetThemePartSize(nullptr, part, state, &rect, kind, size);
  }
  char16_t name[6];
  TFont font;
  Succeeds([&] { theme.GetThemeFilename(part, 0, TMT_IMAGEFILE, name); });
  Succeeds([&] { theme.GetThemeSysFont(TMT_CAPTIONFONT, font), FontMetrics(font); });
}

}  // namespace

bool StyleSurvivesDamage(std::uint32_t seed) {
  static const auto sound = TTestStyle::Sample()->Resources;
  TDice dice(seed);
  TTestStyle style("");
  style.Resources = sound;
  // The remainder picks the kind of damage: 0 wild scheme text, 1 pictures, 2 the other resources,
  // 3 the finished file. Seed 6 thus spoils texts and name lists.
  if (seed % 4 == 0) {
    std::string text;
    for (const char* name : {"SysMetrics", "Button.PushButton", "Button.PushButton(Disabled)", "Button.CheckBox",
                             "Progress", "Progress.Bar", "Progress.Chunk", "Status.Pane"})
      text += WildSection(name, dice);
    style.SetText("TAN_INI", text);
  }
  for (auto& [type, resources] : style.Resources)
    for (auto& [name, bytes] : resources)
      if (seed % 4 == (type == "#2" ? 1 : 2) && dice() % 3) Damage(bytes, dice);
  std::string file = style.Bytes(dice() % 2);
  if (seed % 4 == 3) Damage(file, dice);

  // Declared after `style`, so it is gone before that one deletes the file.
  TWindowsXPThemeManager manager;
  if (!Succeeds([&] { manager.LoadTheme(style.Write(file)), manager.Activate({}); })) return false;
  Succeeds([&] { manager.GetDisplayName(); });
  for (const auto* name : {u"Button", u"Progress", u"Status"})
    for (const int part : {1, 2, 3}) AskEverything(*manager.GetTheme(name), part, dice);
  return true;
}
