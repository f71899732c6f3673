#pragma once

#include <gtest/gtest.h>

#include "controls/themed/base/messages.h"
#include "controls/themed/base/sound_map.h"
#include "platform/core/files.h"
#include "platform/ui/testing.h"

// A teal form with the controls of a description, on which every character is 10 wide and 16 high.
struct TThemedTest : testing::Test {
  TFixedMeasurer measurer{10, 16};
  TOwned<TForm> form{new TForm(nullptr)};
  std::string log;

  TThemedTest() { SetTextMeasurer(&measurer); }
  ~TThemedTest() override { form.reset(), SetTextMeasurer(nullptr); }

  void Show(const std::string& controls) {
    ReadDescription(*form, "TForm Form 0 0 400 300 Color=clTeal\n" + controls);
    form->Show();
    Settle();
    MoveMouse(*form, 399, 299);
  }
  template <class T>
  T& Get(const char* name) {
    return dynamic_cast<T&>(*form->FindComponent(name));
  }
  TNotifyEvent Note(std::string word) {
    return [this, word](TObject*) { log += word + " "; };
  }
  std::string TakeLog() { return std::exchange(log, {}); }
  TBitmap Picture(const TControl& control) { return PictureOf(*form).Part(control.BoundsRect()); }
  TColor PixelOf(const TControl& control, int x, int y) { return Picture(control).Pixel(x, y); }

  void TellThemeChanged() {
    for (TControl* control : form->Controls()) {
      TMessage message(themed::EL_THEMECHANGED);
      control->Perform(message);
    }
  }

  // Cells of one colour each, whose bottom left pixel is the one to leave out.
  static TBitmap Strip(int size, std::initializer_list<TColor> colors) {
    TBitmap strip(size * static_cast<int>(colors.size()), size, pf24bit);
    int x = 0;
    for (TColor color : colors) {
      strip.Canvas()->FillRect(TRect::Of(x, 0, size, size), color);
      strip.SetPixel(std::exchange(x, x + size), size - 1, clOlive);
    }
    return strip;
  }
  TImageList* List(std::initializer_list<TColor> colors) {
    auto* list = new TImageList(form.get());
    list->Add(Strip(16, colors));
    return list;
  }
};

// A sound map whose events "down", "up", "click" and "arrow" play files that hold just that word.
struct TTestSounds : TTestShell {
  TElIniFile scheme{nullptr};
  TElSoundMap map{nullptr};
  std::vector<std::string> files;

  TTestSounds() {
    map.SetStorage(&scheme);
    map.SetApplicationKey("Test");
    for (const std::string event : {"down", "up", "click", "arrow"}) {
      WriteFile(files.emplace_back(TempFileName()), event);
      scheme.WriteString("\\Schemes\\Apps\\Test\\" + event + "\\.current", "", files.back());
    }
  }
  ~TTestSounds() override {
    for (const std::string& file : files) DeleteFile(file);
  }
  std::string Heard() {
    std::string all;
    for (const std::string& sound : std::exchange(Played, {})) all += sound + " ";
    return all;
  }
};
