#include "platform/ui/window_icon.h"

#include <QtGui/QIcon>
#include <QtGui/QPixmap>

#include "platform/graphics/qt_canvas.h"
#include "platform/ui/qt_window.h"

void SetWindowIcon(TCustomForm& form, const TBitmap& icon) {
  TWindow* window = form.Parent() ? nullptr : TWindow::Of(form);
  if (window) window->System().setIcon(QIcon(QPixmap::fromImage(icon.Data().Drawn())));
}
