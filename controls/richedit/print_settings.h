#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/graphics/font.h"
#include "platform/graphics/geometry.h"

// From the edges of the sheet to the text, in the rich edit's MeasurementUnits.
class TwwPrintMargins : public TPersistent {
  CLASS_OF(TwwPrintMargins, TPersistent)
 public:
  double Top() const { return top_; }
  void SetTop(double value) { top_ = value; }
  double Bottom() const { return bottom_; }
  void SetBottom(double value) { bottom_ = value; }
  double Left() const { return left_; }
  void SetLeft(double value) { left_ = value; }
  double Right() const { return right_; }
  void SetRight(double value) { right_ = value; }

  void Assign(const TObject& source) override;  // ignores anything but margins

 private:
  double top_ = 1, bottom_ = 1, left_ = 1, right_ = 1;
};

// The line above or below the text of every page.
class TwwRTFHeaderFooter : public TPersistent {
  CLASS_OF(TwwRTFHeaderFooter, TPersistent)
 public:
  double VertMargin() const { return margin_; }  // from the edge of the sheet, always in inches
  void SetVertMargin(double inches) { margin_ = inches; }
  const std::string& LeftText() const { return left_; }
  void SetLeftText(const std::string& text) { left_ = text; }
  const std::string& CenterText() const { return center_; }
  void SetCenterText(const std::string& text) { center_ = text; }
  const std::string& RightText() const { return right_; }
  void SetRightText(const std::string& text) { right_ = text; }
  TFont& Font() { return font_; }
  bool LineSeparator() const { return separator_; }
  void SetLineSeparator(bool value) { separator_ = value; }

  void Assign(const TObject& source) override;

 private:
  std::string left_, center_, right_;
  TFont font_;
  double margin_ = 0.5;
  bool separator_ = false;
};

// The band's rectangle on Printer().Canvas() and the page's number; the left, middle and right text, and whether to
// print them.
using TwwRTFDrawHeaderFooter = TEvent<TObject*, TRect, int, std::string&, std::string&, std::string&, bool&>;

// A word processor that takes commands, for PrintViaWord. No Linux desktop has one.
class TAutomationObject {
 public:
  virtual ~TAutomationObject() = default;
  virtual void Call(const std::string& command, const std::string& argument = {}) = 0;  // raises when it fails
};

// Starts the program of that identifier; null when it can't. Unset unless a program has such a thing to offer.
inline std::function<std::unique_ptr<TAutomationObject>(const std::string& identifier)> CreateAutomationObject;
