#pragma once

#include <memory>
#include <string>

#include "platform/graphics/canvas.h"

// A PDF in the making, in memory. Its text is text: it can be searched and copied, and its fonts go along.
class TPdfDocument {
 public:
  // Begins the first page. Sizes are millimetres; the canvas has `resolution` pixels to the inch.
  TPdfDocument(const std::string& title, double width, double height, int resolution);
  ~TPdfDocument();

  TCanvas& Canvas();                   // the same one for all pages
  void SetResolution(int resolution);  // ends that canvas and makes a new one
  void NewPage();
  std::string Finish();  // the file's bytes; nothing can be drawn afterwards

 private:
  struct TWriter;
  std::unique_ptr<TWriter> writer_;
};
