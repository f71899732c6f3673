/*
 * Checks a tree view's nodes by real operations on a shown form. One test makes random changes to
 * the nodes and repeats each on a flat list of lines, then compares the two in order, levels,
 * expansion and row positions. Others plant a small outline, act on it and compare the result as
 * text or as a log that event handlers write. The stream tests write from `tree` and read into
 * `copy`, and damaged bytes have to end in a read error.
 */
#include <gmock/gmock.h>

#include <random>

#include "controls/graphic/combos/tree_combo.h"
#include "controls/graphic/tree/tree_testing.h"
#include "platform/core/description.h"

namespace {

struct TreeNodes : testing::Test {
  // Stands first because members are built in order and both trees take form.get().
  TOwned<TForm> form{new TForm(nullptr)};
  TfcTreeView &tree = *new TfcTreeView(form.get()), &copy = *new TfcTreeView(form.get());
  TfcTreeNodes& nodes = tree.Items();
  std::string log;

  TreeNodes() {
    tree.SetParent(form.get());
    form->Show();
  }
  // Runs after each test, so an error that TakeErrors still returns fails even a test whose own
  // checks passed.
  ~TreeNodes() override { EXPECT_THAT(TakeErrors(), testing::IsEmpty()); }

  TfcTreeNode& Node(const char* text) { return *nodes.FindNode(text); }
  std::string All() { return Outline(nodes.GetFirstNode()); }
  std::string Stream() {
    TMemoryStream stream;
    nodes.WriteData(stream);
    return stream.Bytes();
  }
  // The version is set for each read, because ReadData finds the flags by it and puts it back to 1
  // when it succeeds.
  void Read(const std::string& bytes, int version = 1) {
    TMemoryStream stream(bytes);
    copy.SetStreamVersion(version);
    copy.Items().ReadData(stream);
  }
  void UseComboNodes() { tree.NodeClass = copy.NodeClass = TfcTreeView::NodeClassOf<TfcTreeComboTreeNode>; }
  // Throws std::bad_cast for a node of another class, which fails the test.
  static TfcTreeComboTreeNode& OfCombo(TfcTreeNode* node) { return dynamic_cast<TfcTreeComboTreeNode&>(*node); }
};

// --- Against a plain model ------------------------------------------------------------------------------------

// All nodes from top to bottom, each with its level.
struct TModel {
  // A line holds no link to its parent. The parent is the nearest earlier line of a lower level,
  // and the descendants are the unbroken run of deeper lines below.
  struct TLine {
    std::string Text;
    int Level;
    TfcTreeNode* Node;
    bool Expanded = false;
  };
  std::vector<TLine> lines;

  int Size() const { return static_cast<int>(lines.size()); }
  int End(int at) const {  // of what lies below a line; -1 stands above the top level
    // With levels 0 1 2 1 0, End(1) is 3, End(0) is 4 and End(-1) is 5, the size.
    int end = at + 1;
    while (end < Size() && (at < 0 || lines[end].Level > lines[at].Level)) ++end;
    return end;
  }
  int Parent(int at) const {
    int parent = at - 1;
    while (parent >= 0 && lines[parent].Level >= lines[at].Level) --parent;
    return parent;
  }
  int Find(const TfcTreeNode* node) const {
    return static_cast<int>(std::ranges::find(lines, node, &TLine::Node) - lines.begin());
  }
  bool Visible(int at) const { return Parent(at) < 0 || (lines[Parent(at)].Expanded && Visible(Parent(at))); }

  void Put(std::vector<TLine> block, int at, TfcNodeAttachMode mode) {
    // The two child modes take `at` itself as the parent, the others its parent. With `at` at -1
    // the block goes to the top level.
    const int parent = mode == tnaAddChild || mode == tnaAddChildFirst || at < 0 ? at : Parent(at);
    // End(parent) is the place after the last child with all its descendants, End(at) the place
    // after the whole branch of `at`, and parent + 1 that of a first child.
    const int place = mode == tnaAdd || mode == tnaAddChild ? End(parent)
                      : mode == tnaInsert                   ? at
                      : mode == tnaInsertAfter              ? End(at)
                                                            : parent + 1;
    // The whole block moves by one difference, so its inner shape stays: levels 2 3 put below a
    // parent of level 0 shift by -1 and become 1 2.
    const int shift = (parent < 0 ? 0 : lines[parent].Level + 1) - block[0].Level;
    for (TLine& line : block) line.Level += shift;
    lines.insert(lines.begin() + place, block.begin(), block.end());
  }
  // Takes out a line with its descendants. Later lines move up, so an index held from before has
  // to be looked up again.
  std::vector<TLine> Take(int at) {
    const std::vector<TLine> block(lines.begin() + at, lines.begin() + End(at));
    lines.erase(lines.begin() + at, lines.begin() + End(at));
    return block;
  }
  void CloseEmpty() {
    // End(at) is at + 1 for a line without children, and such a line may not stay expanded.
    for (int at = 0; at < Size(); ++at) lines[at].Expanded &= End(at) > at + 1;
  }
  // Sorts the children of one parent, each carrying its branch along unsorted. Taking the line at
  // parent + 1 brings the next child to that place, until none is left.
  void Sort(int parent) {
    std::vector<std::vector<TLine>> blocks;
    while (End(parent) > parent + 1) blocks.push_back(Take(parent + 1));
    // Stable, since equal texts are frequent with twelve letters and the nodes are compared by
    // identity.
    std::ranges::stable_sort(blocks, {}, [](const auto& block) { return block[0].Text; });
    for (const auto& block : blocks) Put(block, parent, tnaAddChild);
  }
};

TEST_F(TreeNodes, RandomChangesLeaveItEqualToAPlainModel) {
  // The fixed seed gives the same changes in each run, so the step in a failure message can be
  // reached again.
  std::mt19937 random(16);
  const auto below = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  TModel model;
  int deletions = 0, added = 0;
  tree.OnDeletion = [&](TfcCustomTreeView*, TfcTreeNode*) { ++deletions; };
  for (int step = 0; step < 2500; ++step) {
    // -1 stands for no node and allows just the actions 0 to 3, which can do without one. Above 50
    // lines the actions 10 to 13 all delete, 4 in 14 instead of 1 in 11, which holds the size
    // down.
    const int at = below(model.Size() + 1) - 1, action = at < 0 ? below(4) : below(model.Size() > 50 ? 14 : 11);
    TfcTreeNode* node = at < 0 ? nullptr : model.lines[at].Node;
    const std::string text(1, static_cast<char>('a' + below(12)));
    if (action < 3) {
      TfcTreeNode* made = action == 0   ? nodes.Add(node, text)
                          : action == 1 ? nodes.AddFirst(node, text)
                                        : nodes.AddChild(node, text);
      // The cast needs tnaAdd, tnaAddFirst and tnaAddChild to be the first three modes, in the
      // order of the actions above.
      model.Put({{text, 0, made}}, at, static_cast<TfcNodeAttachMode>(action));
      ++added;
    } else if (action == 3) {
      node ? node->AlphaSort() : tree.CustomSort(nullptr, 0);
      model.Sort(at);
    } else if (action < 7) {
      const int to = below(model.Size());
      const auto mode = static_cast<TfcNodeAttachMode>(below(6));
      if (to == at) continue;
      // Kept as a pointer, because `to` is no longer right once the block has been taken out.
      TfcTreeNode* destination = model.lines[to].Node;
      node->MoveTo(destination, mode);
      // Inserting a node before its own next sibling changes nothing, and then the parent is not
      // opened either.
      const bool stays = mode == tnaInsert && model.End(at) == to && model.lines[to].Level == model.lines[at].Level;
      // A destination within the node's own branch is refused, so the model stays as it is.
      if (!stays && (to < at || to >= model.End(at))) {
        const auto block = model.Take(at);
        model.Put(block, model.Find(destination), mode);
        // A move opens the new parent, unlike the adding of a node above.
        if (const int parent = model.Parent(model.Find(node)); parent >= 0) model.lines[parent].Expanded = true;
      }
    } else if (action < 10) {
      node->SetExpanded(model.lines[at].Expanded = action != 7);
    } else {
      node->Delete();
      model.Take(at);
    }
    model.CloseEmpty();
    if (below(3)) continue;  // several changes before the rows are counted

    ASSERT_EQ(nodes.Count(), model.Size()) << step;
    // Holds only if OnDeletion comes exactly once for each node, descendants of a deleted node
    // included.
    ASSERT_EQ(added - deletions, model.Size());
    // The first line has no parent and so is visible, which makes its top the origin for the rows.
    const int first_top = model.Size() ? model.lines[0].Node->DisplayRect(false).Top : 0;
    for (int i = 0, row = 0; i < model.Size(); ++i) {
      const TModel::TLine& line = model.lines[i];
      ASSERT_EQ(nodes.Item(i), line.Node) << step;
      ASSERT_EQ(line.Node->GetPrev(), i ? model.lines[i - 1].Node : nullptr);
      ASSERT_EQ(line.Node->Level(), line.Level);
      ASSERT_EQ(line.Node->Expanded(), line.Expanded) << step;
      ASSERT_EQ(line.Node->IsVisible(), model.Visible(i));
      const TRect rect = line.Node->DisplayRect(false);
      // `row` advances for visible lines alone. With a closed line, its child and another top
      // line, the tops are 0 and 1 rows down for the top lines, and the child's is 0.
      ASSERT_EQ(rect.Top, model.Visible(i) ? first_top + row++ * tree.ItemHeight() : 0) << step;
    }
    if (model.Size()) tree.SetTopItem(model.lines[0].Node);
  }
}

// --- Single operations ----------------------------------------------------------------------------------------

TEST_F(TreeNodes, IndexesAndTheirErrors) {
  Plant(nodes, Stable);
  EXPECT_EQ(nodes.Item(9)->Text(), "Shows");
  EXPECT_EQ(nodes.Item(1)->Text(), "Biscuit");
  Node("Horses").Delete();
  // Horses took its two children along, so Fences moved from index 4 to 1. The earlier Item(1)
  // must not be answered from memory.
  EXPECT_EQ(nodes.Item(1)->Text(), "Fences") << "the remembered one is gone";
  EXPECT_EQ(Node("Hunter").AbsoluteIndex(), 3);
  EXPECT_EQ(Node("Fences").IndexOf(&Node("Hunter")), 1);
  EXPECT_EQ(Node("Classes").IndexOf(&Node("Hunter")), -1);
  // A negative index gives the first child, while 2 is out of range for a node with two children.
  EXPECT_EQ(Node("Fences").Item(-1), &Node("Jumper"));
  EXPECT_THAT([&] { Node("Fences").Item(2); }, testing::ThrowsMessage<ETreeViewError>("List index out of bounds (2)"));
  // Eight nodes are left, so -1 and 8 are the nearest wrong indexes.
  for (int index : {-1, 8})
    EXPECT_THAT([&] { nodes.Item(index); }, testing::ThrowsMessage<ETreeViewError>("Invalid index"));
  // A parent from another tree is refused, and no half-made node may remain.
  EXPECT_THROW(copy.Items().AddChild(&Node("Flat"), "stray"), EOutOfResources);
  EXPECT_EQ(copy.Items().Count(), 0);
}

TEST_F(TreeNodes, DeletionGoesBackwardsAndHandsTheSelectionOn) {
  Plant(nodes, Stable);
  tree.SetSelected(&Node("Hunter"));
  tree.OnDeletion = [&](TfcCustomTreeView*, TfcTreeNode* node) { log += node->Text() + " "; };
  tree.OnChange = [&](TfcCustomTreeView*, TfcTreeNode* node) { log += ">" + node->Text() + " "; };
  // The selected Hunter goes with its parent, and the selection passes to Flat, the next sibling
  // of Fences. When Flat goes too, no sibling is left and Classes gets it.
  Node("Fences").Delete();
  Node("Flat").Delete();
  EXPECT_FALSE(Node("Classes").HasChildren());
  nodes.Clear();
  // Children go before their parent and the last sibling first. Clear reports no change of
  // selection, although Classes was selected.
  EXPECT_EQ(log, "Hunter Jumper Fences >Flat Pleasure Flat >Classes Fair Shows Classes Star Biscuit Horses ");
}

TEST_F(TreeNodes, AMovedSelectionStaysInView) {
  Plant(nodes, Stable);
  tree.SetSelected(&Node("Star"));
  // Star now lies below Horses, Jumper, Fences and Classes, and each of them has to be open for it
  // to be visible.
  Node("Horses").MoveTo(&Node("Jumper"), tnaAddChild);
  EXPECT_TRUE(Node("Star").Selected() && Node("Star").IsVisible());
}

TEST_F(TreeNodes, HandlersMayDeleteAnythingOrRaise) {
  Plant(nodes, Stable);
  tree.OnDeletion = [&](TfcCustomTreeView*, TfcTreeNode* node) {
    log += node->Text() + " ";
    // The node is already being deleted, so this call must do nothing; the log names each node
    // once.
    node->Delete();
    // Deletes an ancestor while Hunter's own deletion is under way. The rest of Classes goes
    // first, then Classes itself.
    if (node->Text() == "Hunter") Node("Classes").Delete();
    if (node->Text() == "Star") nodes.AddChild(node->Parent(), "late");
  };
  Node("Fences").Delete();
  EXPECT_EQ(log, "Hunter Pleasure Flat Jumper Fences Classes ");
  // Star's handler adds a child to Horses, which is itself being deleted. That raises, yet Horses
  // still has to be gone afterwards.
  EXPECT_THROW(Node("Horses").Delete(), EOutOfResources);
  EXPECT_EQ(All(), "Shows( Fair )");

  tree.OnDeletion = nullptr;
  // Selecting Fair opens its parent, and the handler then removes the very node that is being
  // selected.
  tree.OnExpanding = [&](TfcCustomTreeView*, TfcTreeNode*, bool&) { nodes.Clear(); };
  tree.SetSelected(&Node("Fair"));
  EXPECT_EQ(tree.Selected(), nullptr);
  Plant(nodes, Stable);
  // The tree is freed in the middle of its own sort. Nothing below may use `tree` or `nodes`
  // again.
  tree.OnCompare = [&](TfcCustomTreeView*, TfcTreeNode*, TfcTreeNode*, int, int&) { tree.Free(); };
  tree.AlphaSort();
}

TEST_F(TreeNodes, SortedTreesSortWhatChanges) {
  Plant(nodes, "b( z Y ) C a");
  tree.SetSortType(fcstText);
  // Letter case does not count, or C would stand before a and b.
  EXPECT_EQ(All(), "a b( Y z ) C");
  Node("z").SetText("x");
  Node("a").SetText("d");
  EXPECT_EQ(All(), "b( x Y ) C d");
  tree.OnCompare = [](TfcCustomTreeView*, TfcTreeNode* a, TfcTreeNode* b, int, int& order) {
    order = a->Data() - b->Data();
  };
  tree.SetSortType(fcstData);
  Node("b").SetData(1);
  // b has the highest Data and goes last; the others are equal at 0 and keep their order.
  EXPECT_EQ(All(), "C d b( x Y )");
}

TEST_F(TreeNodes, BoxesAndRadioButtons) {
  Plant(nodes, "box Horse( a b c )");
  Node("box").SetCheckKind(ckCheckBox);
  Node("box").SetStateIndex(5);
  // With a check kind the state index follows the box: 5 becomes 1, and 0 becomes -1.
  EXPECT_EQ(Node("box").StateIndex(), 1);
  Node("box").SetStateIndex(0);
  EXPECT_EQ(Node("box").StateIndex(), -1);
  for (const char* name : {"a", "b", "c"}) Node(name).SetCheckKind(ckRadioButton);
  tree.OnToggleCheckbox = [&](TfcCustomTreeView*, TfcTreeNode* node) { log += node->Text(); };
  Node("a").SetChecked(true);
  Node("b").SetChecked(true);
  EXPECT_FALSE(Node("a").Checked());
  Node("b").SetChecked(false);
  // The handler hears of a and b being checked, but not of a losing its mark to b, nor of the call
  // with false.
  EXPECT_EQ(log, "ab");
  Node("b").SetGrayed(true);
  EXPECT_TRUE(Node("a").Grayed() && Node("c").Grayed() && !Node("box").Grayed());
}

// --- Streams --------------------------------------------------------------------------------------------------

std::string Integer(std::int32_t value) { return std::string(reinterpret_cast<const char*>(&value), 4); }

TEST_F(TreeNodes, TheBytesOfAStreamInBothVersions) {
  UseComboNodes();
  TfcTreeNode* node = nodes.AddObject(nullptr, "Star", 7);
  node->ExtraText = "x";
  node->ExtraText2 = "yz";
  node->SetImageIndex(3);
  node->SetCheckKind(ckCheckBox);
  node->SetGrayed(true);
  OfCombo(node).SetSelectable(false);
  // The record has 16 + 6 + 16 bytes of fixed fields, a length byte and 4 letters, 43 in all. The
  // 48 in `body` adds 5 zero bytes, the room of one flag and its count. The byte 2 means grayed
  // but not checked.
  const std::string record = Integer(3) + Integer(-1) + Integer(1) + Integer(-1) + std::string("\1\2\0\0\0\0", 6) +
                             Integer(7) + Integer(1) + Integer(2) + Integer(0) + "\4Star",
                    flags = Integer(1) + '\0', body = Integer(48) + record + std::string(5, '\0') + "xyz";
  const std::string expected = Integer(1) + body + flags;
  ASSERT_EQ(Stream(), expected);

  const auto again = [&](const std::string& bytes, int version) {
    Read(bytes, version);
    nodes.Assign(copy.Items());
    return Stream();
  };
  EXPECT_EQ(again(expected, 1), expected);
  EXPECT_EQ(again(Integer(1) + flags + body, 0), expected);
  EXPECT_EQ(tree.Selected(), nodes.GetFirstNode());
  // A size of 43 leaves no filler, so ReadData looks for no flags and the property keeps its
  // default.
  Read(Integer(1) + Integer(43) + record + "xyz");
  EXPECT_TRUE(OfCombo(copy.Items().Item(0)).Selectable()) << "written without flags";
  // Two flags are announced where the class publishes one Boolean.
  EXPECT_THROW(Read(Integer(1) + Integer(2) + "\1\1" + body, 0), EStringListError);
  copy.NodeClass = TfcTreeView::NodeClassOf<TfcTreeNode>;
  // Two nodes, because the second can be read only if the first has passed over exactly its 5
  // bytes of flags.
  Read(Integer(2) + body + flags + body + flags);
  EXPECT_EQ(Outline(copy.Items().GetFirstNode()), "Star Star") << "a plain node passes over them";
}

TEST_F(TreeNodes, ALongTextIsCutAndAllElseSurvivesADescription) {
  Plant(nodes, Stable);
  Node("Fences").MakeVisible();
  Node("Fences").ExtraText = std::string("a\0\xE9\"\n", 5);
  Node("Fences").SetText(std::string(300, 'x'));
  tree.SetStreamExpandedNode(true);
  tree.SetName("Tree");
  copy.Free();
  form->SetName("Form");
  const TOwned<TForm> other(new TForm(nullptr));
  ReadDescription(*other, WriteDescription(*form));
  TfcTreeNodes& read = dynamic_cast<TfcTreeView&>(*other->FindComponent("Tree")).Items();
  // The stream kept 255 of the 300 characters, so the original is cut alike before the two are
  // compared.
  nodes.Item(4)->SetText(std::string(255, 'x'));
  EXPECT_EQ(Outline(read.GetFirstNode()), All());
  EXPECT_EQ(read.Item(4)->ExtraText, nodes.Item(4)->ExtraText);
  EXPECT_TRUE(read.Item(3)->Expanded() && !read.Item(0)->Expanded());
}

TEST_F(TreeNodes, ADamagedStreamGivesTheReadError) {
  UseComboNodes();
  Plant(nodes, "a( b ) c");
  Node("a").ExtraText = "link";
  const std::string whole = Stream();
  for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_THROW(Read(whole.substr(0, size)), EReadError) << size;
  EXPECT_EQ(copy.Items().Item(1)->Text(), "b") << "what was read stays";
  // The number of top nodes, the first record's size and, in the record that starts at 8, the
  // lengths of the two extra texts and the number of children.
  for (std::size_t place : {0, 4, 8 + 26, 8 + 30, 8 + 34})  // the counts and lengths
    for (int value : {-1, INT_MIN, INT_MAX, 1000})
      EXPECT_THROW(Read(std::string(whole).replace(place, 4, Integer(value))), EReadError) << place << " " << value;
  for (std::size_t place = 0; place < whole.size(); ++place) {
    std::string bytes = whole;
    // A changed byte may still give a readable stream. Any exception but EReadError escapes and
    // fails the test.
    bytes[place] = '\x83';
    try {
      Read(bytes);
    } catch (const EReadError&) {
    }
  }
  std::string endless = Integer(1);
  // Each level is a record of 34 zeros, one child and an empty text, 39 bytes, and holds the next
  // level. The reader has to give up at its depth limit before the stack runs out.
  for (int level = 0; level < 50'000; ++level) endless += Integer(39) + std::string(34, '\0') + Integer(1) + '\0';
  EXPECT_THROW(Read(endless), EReadError);
}

}  // namespace
