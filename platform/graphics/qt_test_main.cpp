// The main of tests that draw and have no window.
#include <gtest/gtest.h>

#include <QtGui/QGuiApplication>

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  const QGuiApplication fonts(argc, argv);
  return RUN_ALL_TESTS();
}
