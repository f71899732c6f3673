// How the tree view copes with 100,000 nodes, and the font combo with 1,000 families.
//
//   QT_QPA_PLATFORM=offscreen tree_bench
//
// The processor's time for each step, with painting the control; the middle one where it runs several times.
// FONTCONFIG_FILE can give the machine more fonts.
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>

#include "controls/graphic/combos/font_combo.h"
#include "platform/ui/testing.h"

namespace {

void Measure(const std::string& step, TWinControl& shown, const std::function<void()>& work, int runs = 1) {
  std::vector<double> times;
  for (int run = 0; run < runs; ++run) {
    const std::clock_t start = std::clock();
    work();
    PictureOf(shown);
    times.push_back(1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
    Settle();
  }
  std::sort(times.begin(), times.end());
  std::printf("%-52s %8.2f ms\n", step.c_str(), times[times.size() / 2]);
}

std::string NameOf(int number) { return "Horse " + std::to_string(number * 7919 % 100'003); }

void Fill(TfcTreeNodes& nodes, int count, int children) {
  TfcTreeNode* parent = nullptr;
  for (int i = 0; i < count; ++i)
    if (i % (children + 1) == 0)
      parent = nodes.Add(nullptr, NameOf(i));
    else
      nodes.AddChild(parent, NameOf(i));
}

void MeasureTree(TForm& form) {
  auto& tree = *new TfcTreeView(&form);
  tree.SetParent(&form);
  tree.SetBounds(0, 40, 300, 400);
  tree.SetFocus();
  TfcTreeNodes& nodes = tree.Items();
  for (int count : {1'000, 25'000, 50'000, 100'000}) {
    nodes.Clear();
    Measure("fill with " + std::to_string(count) + " nodes", tree, [&] { Fill(nodes, count, 9); });
  }
  Measure("expand all", tree, [&] { tree.FullExpand(); });
  Measure("sort all", tree, [&] { tree.AlphaSort(); });
  const auto keys = [&](const char* step, int first, int second) {
    Measure(
        step, tree, [&, turn = 0]() mutable { TypeKey(turn++ % 2 ? second : first); }, 40);
  };
  keys("Down", VK_DOWN, VK_DOWN);
  keys("Page Down", VK_NEXT, VK_NEXT);
  keys("End, Home", VK_END, VK_HOME);
  keys("collapse, expand", VK_LEFT, VK_RIGHT);
  Measure(
      "a letter that no node begins with", tree, [] { TypeKey(VK_HOME), TypeText("x"); }, 20);
  TMemoryStream stream;
  Measure("write to a stream", tree, [&] { nodes.WriteData(stream); });
  Measure("clear", tree, [&] { nodes.Clear(); });
  stream.SetPosition(0);
  Measure("read from it", tree, [&] { nodes.ReadData(stream); });
  nodes.Clear();
  Fill(nodes, 100'000, 100'000);
  TypeKey(VK_HOME);
  keys("expand, collapse a node with 99,999 children", VK_RIGHT, VK_LEFT);
  tree.Free();
}

struct TThousandFonts : TfcFontCombo {
  using TfcFontCombo::TfcFontCombo;
  std::vector<TFamily> Families() const override {
    std::vector<TFamily> families;
    for (int i = 0; i < 1000; ++i) families.push_back({NameOf(i) + " Sans", cftTrueType});
    return families;
  }
};

void MeasureFonts(const std::string& which, TfcFontCombo& combo, TForm& form) {
  combo.SetParent(&form);
  combo.SetBounds(0, 0, 200, 26);
  combo.SetFocus();
  Measure(which + ": first drop-down", combo.PopupPanel(), [] { TypeKey(VK_F4); });
  Measure(
      which + ": close, drop down again", combo.PopupPanel(), [] { TypeKey(VK_ESCAPE), TypeKey(VK_F4); }, 10);
  std::printf("  (%d lines)\n", combo.TreeView().Items().Count());
  combo.Free();
}

}  // namespace

int main(int argc, char** argv) {
  TApplication application(argc, argv);
  PrepareTests();
  const TOwned<TForm> form(new TForm(nullptr));
  form->SetBounds(0, 0, 400, 460);
  form->Show();
  MeasureTree(*form);
  MeasureFonts("the machine's fonts", *new TfcFontCombo(form.get()), *form);
  MeasureFonts("1,000 names", *new TThousandFonts(form.get()), *form);
}
