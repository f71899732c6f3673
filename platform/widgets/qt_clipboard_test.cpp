// What another program offers for pasting.
#include <gtest/gtest.h>

#include <QtCore/QMimeData>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>

#include "platform/ui/clipboard.h"
#include "platform/ui/testing.h"
#include "platform/widgets/rich_edit.h"

namespace {

class TOffer : public QMimeData {
 public:
  explicit TOffer(int& fetched) : fetched_(fetched) {}
  QStringList formats() const override { return {"text/plain"}; }

 protected:
  QVariant retrieveData(const QString& format, QMetaType) const override {
    return format == "text/plain" ? ++fetched_, QString("Star") : QVariant();
  }

 private:
  int& fetched_;
};

TEST(Offered, TextIsFetchedOnlyWhenItIsPasted) {
  int fetched = 0;
  QGuiApplication::clipboard()->setMimeData(new TOffer(fetched));
  const TOwned<TCustomRichEdit> edit(new TCustomRichEdit(nullptr));
  EXPECT_TRUE(edit->CanPaste());
  EXPECT_EQ(fetched, 0) << "each fetching wakes the program, which then asks again";
  EXPECT_EQ(ClipboardText(), "Star");

  SetClipboardText({});
  EXPECT_FALSE(edit->CanPaste());
}

}  // namespace
