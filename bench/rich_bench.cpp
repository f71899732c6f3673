// What a long journal entry costs. Medians of the processor's time.
#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "platform/graphics/rtf.h"
#include "platform/graphics/rtf_testing.h"
#include "platform/ui/testing.h"
#include "platform/widgets/rich_edit.h"

namespace {

template <class F>
double Median(int runs, F&& run) {
  std::vector<double> times;
  for (int i = 0; i < runs; ++i) {
    const std::clock_t start = std::clock();
    run();
    times.push_back(1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  }
  std::nth_element(times.begin(), times.begin() + runs / 2, times.end());
  return times[static_cast<std::size_t>(runs / 2)];
}

void MeasureRtf() {
  // Small texts reuse their memory anyway. Large ones must too, or the system's page faults hide how the time grows.
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_MMAP_THRESHOLD, 1 << 25);
  for (int pages : {10, 100, 1000}) {
    const TRichText text = LongEntry(pages);
    const std::string rtf = WriteRtf(text);
    std::printf("%4d pages, %4zu kB of RTF: reading %.2f ms, writing %.2f ms\n", pages, rtf.size() / 1000,
                Median(9, [&] { ReadRtf(rtf); }), Median(9, [&] { WriteRtf(text); }));
  }
}

void MeasureWindow(const char* what, const TRichText& text) {
  TOwned<TForm> form(new TForm(nullptr));
  form->SetBounds(0, 0, 760, 600);
  auto* edit = new TCustomRichEdit(form.get());
  edit->SetParent(form.get());
  edit->SetAlign(alClient);
  edit->SetScrollBars(ssVertical);
  bool painted = false;
  form->SetBackground([&](TWinControl&, TCanvas&) { return painted = true, false; });
  form->Show();
  edit->SetFocus();
  for (int i = 0; i < 100 && !painted; ++i) Application().ProcessMessages();

  const std::string rtf = WriteRtf(text);
  std::printf("%s, %d characters\n", what, LengthOf(text));
  std::printf("  opening (read, lay out, paint): %.2f ms\n", Median(9, [&] {
                edit->Clear();
                edit->Load(ReadRtf(rtf));
                edit->Update();
              }));
  edit->SetSelection(edit->TextLength() / 2, 0);
  for (auto [key, name] :
       {std::pair<int, const char*>{'A', "a letter"}, {VK_BACK, "Backspace"}, {VK_DOWN, "Down"}, {VK_RETURN, "Enter"}})
    std::printf("  %s with its repaint: %.2f ms\n", name, Median(41, [&] {
                  TypeKey(key);
                  edit->Update();
                }));
}

}  // namespace

int main(int argc, char** argv) {
  TApplication application(argc, argv);
  PrepareTests();
  const TRichText entry = LongEntry(100);
  MeasureWindow("100 pages", entry);
  TRichText unbroken{{TParagraph{}}};
  for (const TParagraph& paragraph : entry.Paragraphs)
    std::ranges::copy(paragraph.Runs, std::back_inserter(unbroken.Paragraphs[0].Runs));
  MeasureWindow("the same as one paragraph", unbroken);
  MeasureRtf();
}
