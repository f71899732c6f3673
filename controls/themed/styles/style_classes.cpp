// Which part of which class reads which section of a colour scheme, and which frame of its pictures a state shows.

#include "controls/themed/styles/style_classes.h"

#include "controls/themed/base/drawing.h"
#include "controls/themed/styles/emulation.h"
#include "controls/themed/styles/style_file.h"
#include "platform/core/text.h"

using namespace themed;

// The metrics belong to the manager, so the pointer is good while that lives. It is null without a
// manager and also for one of another kind; the getters below then leave the answer to TTheme.
const TWindowsXPThemeMetrics* TWindowsXPTheme::Metrics() const {
  const auto* manager = dynamic_cast<const TWindowsXPThemeManager*>(Manager());
  return manager ? &manager->Metrics() : nullptr;
}

bool TWindowsXPTheme::GetThemeSysBool(int id) {
  return Metrics() ? Metrics()->GetBool(id) : TTheme::GetThemeSysBool(id);
}
int TWindowsXPTheme::GetThemeSysSize(int id) {
  return Metrics() ? Metrics()->GetSize(id) : TTheme::GetThemeSysSize(id);
}

TColor TWindowsXPTheme::GetThemeSysColor(int id) {
  return Metrics() ? Metrics()->GetColor(id) : TTheme::GetThemeSysColor(id);
}

// A colour that the scheme does not define gives no brush: once there are metrics, theirs is the
// answer and TTheme is not asked as well.
std::optional<TBrush> TWindowsXPTheme::GetThemeSysColorBrush(int id) {
  return Metrics() ? Metrics()->GetColorBrush(id) : TTheme::GetThemeSysColorBrush(id);
}

void TWindowsXPTheme::GetThemeSysFont(int id, TFont& font) {
  Metrics() ? Metrics()->GetFont(id, font) : TTheme::GetThemeSysFont(id, font);
}

void TWindowsXPTheme::GetThemeSysInt(int id, int& value) {
  if (!Metrics()) return TTheme::GetThemeSysInt(id, value);
  value = Metrics()->GetInt(id);
}

namespace {

// --- Parts -----------------------------------------------------------------------------------------------------------

// States 1 to `States` have a frame each, in their order. Every other state shows the first.
template <int States>
struct TFramedPart : TWindowsXPThemePart {
  using TWindowsXPThemePart::TWindowsXPThemePart;
  // Frames count from 0 and states from 1, so with five states state 5 shows frame 4. States 0 and
  // 6 are out of range and show frame 0, so an unknown state cannot lead past the last frame.
  int StateToImageIndex(int state) const override { return state >= 1 && state <= States ? state - 1 : 0; }
};

// Some of its states have sections of their own, which draw them. Queries never go there.
template <int States>
class TPartWithStates : public TFramedPart<States> {
 public:
  using TFramedPart<States>::TFramedPart;

  // The call names TWindowsXPThemePart to switch virtual dispatch off. PartFor may give back this
  // very object, and a virtual call would then land in this override again, without end. The state
  // is passed on unchanged, so the state's own part picks the frame by the same number.
  void DrawThemeBackground(TCanvas& canvas, int state, const TRect& rect, const TRect* clip) override {
    PartFor(state).TWindowsXPThemePart::DrawThemeBackground(canvas, state, rect, clip);
  }
  void DrawThemeText(TCanvas& canvas, int state, std::u16string_view text, unsigned flags, unsigned flags2,
                     const TRect& rect) override {
    PartFor(state).TWindowsXPThemePart::DrawThemeText(canvas, state, text, flags, flags2, rect);
  }

 protected:
  // Called while a derived part is being constructed, when states_ already exists. The new part is
  // built inside the map with this one as its parent. A state added twice keeps its first section,
  // since try_emplace leaves an existing entry alone.
  void AddState(int state, const char* section) { states_.try_emplace(state, this->Theme(), section, this); }

 private:
  TWindowsXPThemePart& PartFor(int state) { return states_.contains(state) ? states_.at(state) : *this; }
  std::map<int, TFramedPart<States>> states_;
};

// The fourth of five states is drawn from its own section, where it shows frame 3; the others use
// the section given, state 5 its frame 4.
struct TWindowsXPThemePushButton : TPartWithStates<5> {
  TWindowsXPThemePushButton(TTheme* theme, const char* section, TWindowsXPThemePart* parent)
      : TPartWithStates(theme, section, parent) {
    AddState(4, "Button.PushButton(Disabled)");
  }
};

struct TWindowsXPThemeRadioButton : TPartWithStates<8> {
  TWindowsXPThemeRadioButton(TTheme* theme, const char* section, TWindowsXPThemePart* parent)
      : TPartWithStates(theme, section, parent) {
    AddState(4, "Button.RadioButton(UncheckedDisabled)");
    AddState(8, "Button.RadioButton(CheckedDisabled)");
  }
};

struct TWindowsXPThemeCheckBox : TPartWithStates<12> {
  TWindowsXPThemeCheckBox(TTheme* theme, const char* section, TWindowsXPThemePart* parent)
      : TPartWithStates(theme, section, parent) {
    AddState(4, "Button.CheckBox(UncheckedDisabled)");
    AddState(8, "Button.CheckBox(CheckedDisabled)");
    AddState(12, "Button.CheckBox(MixedDisabled)");
  }
};

// With one frame the state chooses the section and not the picture: state 6 is drawn from the
// ReadOnly section and state 4 from Disabled, both with frame 0, while state 2 falls back to the
// section given.
struct TWindowsXPThemeEditText : TPartWithStates<1> {
  TWindowsXPThemeEditText(TTheme* theme, const char* section, TWindowsXPThemePart* parent)
      : TPartWithStates(theme, section, parent) {
    AddState(4, "Edit.Edittext(Disabled)");
    AddState(6, "Edit.Edittext(ReadOnly)");
  }
};

using TWindowsXPThemeGroupBox = TFramedPart<1>;
using TWindowsXPThemeComboBoxDropDown = TFramedPart<4>;
using TWindowsXPThemeExplorerBarButton = TFramedPart<3>;
using TWindowsXPThemeHeaderItem = TFramedPart<3>;
using TWindowsXPThemeScrollBarPart = TFramedPart<4>;
using TWindowsXPThemeScrollBarButton = TFramedPart<16>;
using TWindowsXPThemeScrollBarSizeBox = TFramedPart<2>;
using TWindowsXPThemeSpinButton = TFramedPart<4>;
using TWindowsXPThemeStatusGripper = TFramedPart<2>;
using TWindowsXPThemeToolbarPart = TFramedPart<6>;
using TWindowsXPThemeTrackBarThumb = TFramedPart<5>;
using TWindowsXPThemeTreeViewGlyph = TFramedPart<2>;
using TWindowsXPThemeWindowFrame = TFramedPart<2>;
using TWindowsXPThemeWindowButton = TFramedPart<8>;

struct TWindowsXPThemeStatusPane : TWindowsXPThemePart {
  using TWindowsXPThemePart::TWindowsXPThemePart;
  // Both margins count: the sizing margins are applied to the bounds first, and the content
  // margins to the result.
  void GetThemeBackgroundContentRect(TCanvas*, int, const TRect& bounds, TRect& content) override {
    content = InsideOwn(TMT_CONTENTMARGINS, InsideOwn(TMT_SIZINGMARGINS, bounds));
  }
  // Takes the steps of the content rectangle in the opposite order, so that one method undoes the
  // other. A change of margins in one needs the same in the other.
  void GetThemeBackgroundExtent(TCanvas*, int, const TRect& content, TRect& extent) override {
    extent = AroundOwn(TMT_SIZINGMARGINS, AroundOwn(TMT_CONTENTMARGINS, content));
  }
};

// One kind of margin counts here, not both as in a status pane: content margins if the section
// defines them, or else the sizing margins. The extent is not overridden, so it follows the rule
// of the base class.
struct TWindowsXPThemeTabPart : TFramedPart<5> {
  using TFramedPart::TFramedPart;
  void GetThemeBackgroundContentRect(TCanvas*, int, const TRect& bounds, TRect& content) override {
    content = InsideOwn(IsDefinedHere(TMT_CONTENTMARGINS) ? TMT_CONTENTMARGINS : TMT_SIZINGMARGINS, bounds);
  }
};

// With a colour of its own it is a line at the rectangle's lower or right edge.
struct TWindowsXPThemeTrackBarTics : TWindowsXPThemePart {
  using TWindowsXPThemePart::TWindowsXPThemePart;
  void DrawThemeBackground(TCanvas& canvas, int state, const TRect& rect, const TRect* clip) override {
    if (!IsDefinedHere(TMT_COLOR)) return TWindowsXPThemePart::DrawThemeBackground(canvas, state, rect, clip);
    // A rectangle wider than high gets the line along its bottom: 10 by 4 at the origin fills the
    // row at y = 3. A higher one, or a square, gets it down its right side. The 1 is taken off
    // because Right and Bottom lie just past the last pixel.
    canvas.FillRect(rect.Height() < rect.Width() ? TRect::Of(rect.Left, rect.Bottom - 1, rect.Width(), 1)
                                                 : TRect::Of(rect.Right - 1, rect.Top, 1, rect.Height()),
                    GetColor(TMT_COLOR));
  }
};

// --- "Globals": a plain background, and edges ------------------------------------------------------------------------

constexpr int LeftEdge = 30, TopEdge = 31, AllEdges = 32;

// Its one part stands for four, and answers as the one that was asked for last.
class TWindowsXPThemeGlobals : public TWindowsXPTheme {
 public:
  // Defined after TWindowsXPThemeGlobalsPart, since Add has to construct that class and needs its
  // full definition.
  explicit TWindowsXPThemeGlobals(TThemeManager* manager);
  int Asked() const { return asked_; }

  // Notes the id before it hands out the one part. All four ids give the same pointer, so a part
  // must be used before the next is asked for: GetPart(30) and then GetPart(0) turns the part held
  // from the first call into the plain background. A refused id returns null and leaves the former
  // one in force.
  TThemePart* GetPart(int id) override {
    if (id != 0 && (id < LeftEdge || id > AllEdges)) return nullptr;
    asked_ = id;
    return TTheme::GetPart(0);
  }

 private:
  int asked_ = 0;
};

class TWindowsXPThemeGlobalsPart : public TWindowsXPThemePart {
 public:
  using TWindowsXPThemePart::TWindowsXPThemePart;

  // The button face colour is asked for without a theme. Where no brush comes back, nothing is
  // painted. State and clip have no effect.
  void DrawThemeBackground(TCanvas& canvas, int, const TRect& rect, const TRect*) override {
    if (const auto face = EmulatedFunctions().GetThemeSysColorBrush(nullptr, TMT_BTNFACE))
      canvas.FillRect(rect, face->Color);
  }

  // Draws the edge that it measures, where there is a canvas.
  void GetThemeBackgroundContentRect(TCanvas* canvas, int state, const TRect& bounds, TRect& content) override {
    // DrawEdgeEx changes this rectangle in place, so it has to start as the whole of the bounds.
    // For id 0 there is no edge and it stays that way.
    content = bounds;
    if (Asked() == 0) return;
    const unsigned sides = Asked() == LeftEdge ? BF_LEFT : Asked() == TopEdge ? BF_TOP : BF_RECT;
    // State 1 is a single raised line, 2 a double raised edge and 3 a double sunken one. Any other
    // state has no edge bits, and so no edge to draw.
    const unsigned edge = state == 1   ? BDR_RAISEDOUTER
                          : state == 2 ? BDR_RAISEDOUTER | BDR_RAISEDINNER
                          : state == 3 ? BDR_SUNKENOUTER | BDR_SUNKENINNER
                                       : 0;
    // BF_ADJUST is what makes this a measurement: it has the rectangle shrunk by the edge. Without
    // it the content would equal the bounds.
    const unsigned flags = sides | BF_ADJUST | (state == 1 ? BF_FLAT : 0);
    if (canvas) return DrawEdgeEx(*canvas, content, edge, flags);
    // With no canvas the same call runs on a bitmap of one pixel, just for its effect on the
    // rectangle. The temporary bitmap lives until the end of the statement, so its canvas outlasts
    // the call.
    DrawEdgeEx(*TBitmap(1, 1).Canvas(), content, edge, flags);
  }

  void GetThemeBackgroundExtent(TCanvas* canvas, int state, const TRect& content, TRect& extent) override {
    // Treats the content as if it were the bounds, sees how far each side moves in, and moves it
    // out by as much. If an edge takes 2 pixels, content {10, 10, 50, 30} gives inside {12, 12,
    // 48, 28}, and the extent is {8, 8, 52, 32}. A side without an edge does not move.
    TRect inside;
    GetThemeBackgroundContentRect(canvas, state, content, inside);
    extent = {2 * content.Left - inside.Left, 2 * content.Top - inside.Top, 2 * content.Right - inside.Right,
              2 * content.Bottom - inside.Bottom};
  }

  void HitTestThemeBackground(TCanvas*, int, unsigned, const TRect&, const TRegion*, TPoint, int& hit_code) override {
    hit_code = 1;
  }
  bool IsThemeBackgroundPartiallyTransparent(int) override { return Asked() != 0; }
  // The edges have the three states that GetThemeBackgroundContentRect knows, the plain background
  // state 1 alone. State 0 is not defined for either.
  bool IsThemePartDefined(int state) override { return state >= 1 && state <= (Asked() == 0 ? 1 : 3); }

 private:
  // The cast needs no check, because only the constructor of TWindowsXPThemeGlobals makes this
  // part.
  int Asked() const { return static_cast<const TWindowsXPThemeGlobals*>(Theme())->Asked(); }
};

TWindowsXPThemeGlobals::TWindowsXPThemeGlobals(TThemeManager* manager) : TWindowsXPTheme(manager) {
  Add<TWindowsXPThemeGlobalsPart>({{0, "Globals"}});
}

// --- Classes ---------------------------------------------------------------------------------------------------------

struct TWindowsXPThemeButton : TWindowsXPTheme {
  explicit TWindowsXPThemeButton(TThemeManager* manager) : TWindowsXPTheme(manager) {
    // No part 0 is added, so these four have no class part for a parent.
    Add<TWindowsXPThemePushButton>({{1, "Button.PushButton"}});
    Add<TWindowsXPThemeRadioButton>({{2, "Button.RadioButton"}});
    Add<TWindowsXPThemeCheckBox>({{3, "Button.CheckBox"}});
    Add<TWindowsXPThemeGroupBox>({{4, "Button.GroupBox"}});
  }
};

struct TWindowsXPThemeComboBox : TWindowsXPTheme {
  explicit TWindowsXPThemeComboBox(TThemeManager* manager) : TWindowsXPTheme(manager) {
    // Part 0 has to come first: Add looks it up as the parent at the moment it makes each part, so
    // one added before it would be left without. The same order holds in the classes below.
    Add({{0, "ComboBox"}});
    Add<TWindowsXPThemeComboBoxDropDown>({{1, "ComboBox.DropDownButton"}});
  }
};

struct TWindowsXPThemeEdit : TWindowsXPTheme {
  explicit TWindowsXPThemeEdit(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Edit"}});
    Add<TWindowsXPThemeEditText>({{1, "Edit"}});
  }
};

struct TWindowsXPThemeExplorerBar : TWindowsXPTheme {
  explicit TWindowsXPThemeExplorerBar(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "ExplorerBar"},
         {1, "ExplorerBar.HeaderBackground"},
         {5, "ExplorerBar.NormalGroupBackground"},
         {8, "ExplorerBar.NormalGroupHead"},
         {9, "ExplorerBar.SpecialGroupBackground"},
         {12, "ExplorerBar.SpecialGroupHead"}});
    Add<TWindowsXPThemeExplorerBarButton>({{2, "ExplorerBar.HeaderClose"},
                                           {6, "ExplorerBar.NormalGroupCollapse"},
                                           {7, "ExplorerBar.NormalGroupExpand"},
                                           {10, "ExplorerBar.SpecialGroupCollapse"},
                                           {11, "ExplorerBar.SpecialGroupExpand"}});
  }
};

struct TWindowsXPThemeHeader : TWindowsXPTheme {
  explicit TWindowsXPThemeHeader(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Header"}});
    // Three ids share one section; each still gets a part object of its own.
    Add<TWindowsXPThemeHeaderItem>({{1, "Header.HeaderItem"}, {2, "Header.HeaderItem"}, {3, "Header.HeaderItem"}});
  }
};

struct TWindowsXPThemeListView : TWindowsXPTheme {
  explicit TWindowsXPThemeListView(TThemeManager* manager) : TWindowsXPTheme(manager) { Add({{0, "ListView"}}); }
};

struct TWindowsXPThemeProgress : TWindowsXPTheme {
  explicit TWindowsXPThemeProgress(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Progress"},
         {1, "Progress.Bar"},
         {2, "Progress.BarVert"},
         {3, "Progress.Chunk"},
         {4, "Progress.ChunkVert"}});
  }
};

struct TWindowsXPThemeScrollBar : TWindowsXPTheme {
  explicit TWindowsXPThemeScrollBar(TThemeManager* manager) : TWindowsXPTheme(manager) {
    // Part 0 may stand in the same list as its children, since Add looks for the parent anew for
    // every entry.
    Add<TWindowsXPThemeScrollBarPart>({{0, "ScrollBar"},
                                       {2, "ScrollBar.ThumbBtnHorz"},
                                       {3, "ScrollBar.ThumbBtnVert"},
                                       {4, "ScrollBar.LowerTrackHorz"},
                                       {5, "ScrollBar.UpperTrackHorz"},
                                       {6, "ScrollBar.LowerTrackVert"},
                                       {7, "ScrollBar.UpperTrackVert"},
                                       {8, "ScrollBar.GripperHorz"},
                                       {9, "ScrollBar.GripperVert"}});
    Add<TWindowsXPThemeScrollBarButton>({{1, "ScrollBar.ArrowBtn"}});
    Add<TWindowsXPThemeScrollBarSizeBox>({{10, "ScrollBar.SizeBox"}});
  }
};

struct TWindowsXPThemeSpin : TWindowsXPTheme {
  explicit TWindowsXPThemeSpin(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Spin"}});
    Add<TWindowsXPThemeSpinButton>({{1, "Spin.Up"}, {2, "Spin.Down"}, {3, "Spin.UpHorz"}, {4, "Spin.DownHorz"}});
  }
};

struct TWindowsXPThemeStatus : TWindowsXPTheme {
  explicit TWindowsXPThemeStatus(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Status"}, {2, "Status.GripperPane"}});
    Add<TWindowsXPThemeStatusPane>({{1, "Status.Pane"}});
    Add<TWindowsXPThemeStatusGripper>({{3, "Status.Gripper"}});
  }
};

struct TWindowsXPThemeTab : TWindowsXPTheme {
  explicit TWindowsXPThemeTab(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Tab"}, {10, "Tab.Body"}});
    // The pane, part 9, is made as a tab item too and so shares the margin rule of
    // TWindowsXPThemeTabPart; the body, part 10, does not.
    Add<TWindowsXPThemeTabPart>({{1, "Tab.TabItem"},
                                 {2, "Tab.TabItemLeftEdge"},
                                 {3, "Tab.TabItemRightEdge"},
                                 {4, "Tab.TabItemBothEdge"},
                                 {5, "Tab.TopTabItem"},
                                 {6, "Tab.TopTabItemLeftEdge"},
                                 {7, "Tab.TopTabItemRightEdge"},
                                 {8, "Tab.TopTabItemBothEdge"},
                                 {9, "Tab.Pane"}});
  }
};

struct TWindowsXPThemeToolbar : TWindowsXPTheme {
  explicit TWindowsXPThemeToolbar(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Toolbar"}});
    Add<TWindowsXPThemeToolbarPart>({{1, "Toolbar.Button"},
                                     {2, "Toolbar.DropdownButton"},
                                     {3, "Toolbar.SplitButton"},
                                     {4, "Toolbar.SplitButtonDropdown"},
                                     {5, "Toolbar.Separator"},
                                     {6, "Toolbar.SeparatorVert"}});
  }
};

struct TWindowsXPThemeTrackBar : TWindowsXPTheme {
  explicit TWindowsXPThemeTrackBar(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "TrackBar"}, {1, "TrackBar.Track"}, {2, "TrackBar.TrackVert"}});
    Add<TWindowsXPThemeTrackBarThumb>({{3, "TrackBar.Thumb"},
                                       {4, "TrackBar.ThumbBottom"},
                                       {5, "TrackBar.ThumbTop"},
                                       {6, "TrackBar.ThumbVert"},
                                       {7, "TrackBar.ThumbLeft"},
                                       {8, "TrackBar.ThumbRight"}});
    Add<TWindowsXPThemeTrackBarTics>({{9, "TrackBar.Tics"}, {10, "TrackBar.TicsVert"}});
  }
};

struct TWindowsXPThemeTreeView : TWindowsXPTheme {
  explicit TWindowsXPThemeTreeView(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "TreeView"}});
    Add<TWindowsXPThemeTreeViewGlyph>({{2, "TreeView.Glyph"}});
  }
};

struct TWindowsXPThemeWindow : TWindowsXPTheme {
  explicit TWindowsXPThemeWindow(TThemeManager* manager) : TWindowsXPTheme(manager) {
    Add({{0, "Window"}, {29, "Window.Dialog"}});
    // The ids have gaps: 13, 14 and 24 to 28 get no part.
    Add<TWindowsXPThemeWindowFrame>({{1, "Window.Caption"},
                                     {2, "Window.SmallCaption"},
                                     {3, "Window.MinCaption"},
                                     {4, "Window.SmallMinCaption"},
                                     {5, "Window.MaxCaption"},
                                     {6, "Window.SmallMaxCaption"},
                                     {7, "Window.FrameLeft"},
                                     {8, "Window.FrameRight"},
                                     {9, "Window.FrameBottom"},
                                     {10, "Window.SmallFrameLeft"},
                                     {11, "Window.SmallFrameRight"},
                                     {12, "Window.SmallFrameBottom"}});
    Add<TWindowsXPThemeWindowButton>({{15, "Window.MinButton"},
                                      {16, "Window.MDIMinButton"},
                                      {17, "Window.MaxButton"},
                                      {18, "Window.CloseButton"},
                                      {19, "Window.SmallCloseButton"},
                                      {20, "Window.MDICloseButton"},
                                      {21, "Window.RestoreButton"},
                                      {22, "Window.MDIRestoreButton"},
                                      {23, "Window.HelpButton"}});
  }
};

template <class T>
std::unique_ptr<TTheme> Make(TThemeManager* manager) {
  return std::make_unique<T>(manager);
}

// Keys are in capitals because the name is turned into capitals before it is compared. No key is
// the beginning of another, so their order does not matter; a new "TABLE" would have to stand
// before "TAB" to be reached.
constexpr struct {
  std::string_view Key;
  std::unique_ptr<TTheme> (*Create)(TThemeManager*);
} Classes[] = {{"GLOBALS", Make<TWindowsXPThemeGlobals>},         {"BUTTON", Make<TWindowsXPThemeButton>},
               {"COMBOBOX", Make<TWindowsXPThemeComboBox>},       {"EDIT", Make<TWindowsXPThemeEdit>},
               {"EXPLORERBAR", Make<TWindowsXPThemeExplorerBar>}, {"HEADER", Make<TWindowsXPThemeHeader>},
               {"LISTVIEW", Make<TWindowsXPThemeListView>},       {"PROGRESS", Make<TWindowsXPThemeProgress>},
               {"SCROLLBAR", Make<TWindowsXPThemeScrollBar>},     {"SPIN", Make<TWindowsXPThemeSpin>},
               {"STATUS", Make<TWindowsXPThemeStatus>},           {"TAB", Make<TWindowsXPThemeTab>},
               {"TOOLBAR", Make<TWindowsXPThemeToolbar>},         {"TRACKBAR", Make<TWindowsXPThemeTrackBar>},
               {"TREEVIEW", Make<TWindowsXPThemeTreeView>},       {"WINDOW", Make<TWindowsXPThemeWindow>}};

}  // namespace

std::unique_ptr<TTheme> themed::CreateClassTheme(std::string_view class_name, TThemeManager* manager) {
  const std::string name = UpperCase(class_name);
  // The first key that begins the name wins: "TabControl" becomes "TABCONTROL" and matches "TAB".
  // A name shorter than the key does not match, so "Tool" gives null.
  for (const auto& one : Classes)
    if (name.starts_with(one.Key)) return one.Create(manager);
  return nullptr;
}
