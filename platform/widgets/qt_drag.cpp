#include <QtGui/QGuiApplication>
#include <QtGui/QStyleHints>

#include "platform/widgets/drag.h"

bool DragBegins(TPoint press, TPoint now) {
  const TPoint way = now - press;
  return std::max(std::abs(way.X), std::abs(way.Y)) >= QGuiApplication::styleHints()->startDragDistance();
}
