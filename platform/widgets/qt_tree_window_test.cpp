// What a screen reader finds in a tree. The rest is tested through the tree view in controls/graphic.
#include <gtest/gtest.h>

#include <QtGui/QAccessible>

#include "platform/ui/qt_window.h"
#include "platform/ui/testing.h"
#include "platform/widgets/tree_window.h"

namespace {

struct TNamedItem : TTreeItem {
  explicit TNamedItem(std::string name) : name(std::move(name)) {}
  std::string name;
};

struct TNames : TCustomTreeWindow {
  using TCustomTreeWindow::TCustomTreeWindow;
  const std::string& ItemText(const TTreeItem* item) const override {
    return static_cast<const TNamedItem*>(item)->name;
  }
  TCheckMark ItemCheckMark(const TTreeItem* item) const override { return item->Level() ? cmOn : cmNone; }
  void PaintItem(TCanvas&, TTreeItem*) override {}
};

TEST(TreeReaders, HearWhatOpensAndWhatIsTicked) {
  const TOwned<TForm> form(new TForm(nullptr));
  auto* tree = new TNames(form.get());
  tree->SetParent(form.get());
  tree->InsertItem(new TNamedItem("Tack"), nullptr, nullptr);
  tree->InsertItem(new TNamedItem("Saddle"), tree->FirstItem(), nullptr);
  form->Show();
  tree->SetFocus();
  QAccessibleInterface* root = AccessibleOf(tree);
  EXPECT_EQ(root->role(), QAccessible::Tree);
  ASSERT_EQ(root->childCount(), 1);
  EXPECT_TRUE(root->child(0)->state().collapsed && !root->child(0)->state().checkable);

  for (int key : {VK_DOWN, VK_RIGHT, VK_DOWN}) TypeKey(key);
  EXPECT_TRUE(root->child(0)->state().expanded);
  QAccessibleInterface* saddle = root->focusChild();
  EXPECT_EQ(saddle->text(QAccessible::Name).toStdString(), "Saddle");
  EXPECT_EQ(saddle->text(QAccessible::Description).toStdString(), "Level 2");
  EXPECT_TRUE(saddle->role() == QAccessible::TreeItem && saddle->state().checked && !saddle->state().expandable);
}

}  // namespace
