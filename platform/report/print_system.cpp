#include "platform/report/print_system.h"

#include <cups/cups.h>

#include <cmath>
#include <memory>

#include "platform/core/text.h"

namespace {

using TDestination = std::unique_ptr<cups_dest_t, decltype([](cups_dest_t* one) { cupsFreeDests(1, one); })>;
using TDestinationInfo = std::unique_ptr<cups_dinfo_t, decltype([](cups_dinfo_t* info) { cupsFreeDestInfo(info); })>;

std::string Readable(const char* utf8) { return FromUtf8(utf8).value_or(utf8); }

// "queue/instance" is a queue with options of the user's own.
TDestination Find(const std::string& queue) {
  const std::size_t slash = queue.find('/');
  const char* instance = slash == queue.npos ? nullptr : queue.c_str() + slash + 1;
  return TDestination(cupsGetNamedDest(CUPS_HTTP_DEFAULT, queue.substr(0, slash).c_str(), instance));
}

// The paper that the user has set for herself; null: none.
const char* OwnMedia(cups_dest_t& printer) {
  if (const char* size = cupsGetOption("PageSize", printer.num_options, printer.options))
    if (const pwg_media_t* media = pwgMediaForPPD(size)) return media->pwg;
  return cupsGetOption(CUPS_MEDIA, printer.num_options, printer.options);
}

// That, else the printer's own; zeros when nobody knows. cupsGetDestMediaDefault does not serve: it answers Letter
// without asking the printer.
cups_size_t DefaultSize(cups_dest_t& printer, cups_dinfo_t& info) {
  cups_size_t size{};
  const char* own = OwnMedia(printer);
  if (own && cupsGetDestMediaByName(CUPS_HTTP_DEFAULT, &printer, &info, own, 0, &size)) return size;
  ipp_t* media = ippGetCollection(cupsFindDestDefault(CUPS_HTTP_DEFAULT, &printer, &info, "media-col"), 0);
  const auto number = [&](const char* name) {
    return ippGetInteger(ippFindAttribute(media, name, IPP_TAG_INTEGER), 0);
  };
  size.width = number("media-size/x-dimension");
  size.length = number("media-size/y-dimension");
  size.left = number("media-left-margin");
  size.top = number("media-top-margin");
  size.right = number("media-right-margin");
  size.bottom = number("media-bottom-margin");
  return size;
}

std::string LastError() {
  const char* text = cupsLastErrorString();
  return text && cupsLastError() > IPP_STATUS_OK_CONFLICTING ? Readable(text) : "The print service does not answer.";
}

[[noreturn]] void Fail(const std::string& queue, const std::string& reason) {
  throw EPrinter("Cannot print on " + Readable(queue.c_str()) + ". " + reason);
}

class TCups : public TPrintSystem {
 public:
  std::vector<TPrintQueue> Queues() override {
    cups_dest_t* all = nullptr;
    const int count = cupsGetDests2(CUPS_HTTP_DEFAULT, &all);
    std::vector<TPrintQueue> queues;
    for (const cups_dest_t& one : std::span(all, static_cast<std::size_t>(count))) {
      const std::string name = one.instance ? std::string(one.name) + '/' + one.instance : one.name;
      queues.push_back({name, ReplaceText(Readable(name.c_str()), "_", " "), one.is_default != 0});
    }
    cupsFreeDests(count, all);
    return queues;
  }

  TQueuePaper PaperOf(const std::string& queue) override {
    const TDestination printer = Find(queue);
    const TDestinationInfo info(printer ? cupsCopyDestInfo(CUPS_HTTP_DEFAULT, printer.get()) : nullptr);
    if (!info) return {};
    const cups_size_t size = DefaultSize(*printer, *info);  // in hundredths of a millimetre
    TQueuePaper found{0, size.left / 100.0, size.top / 100.0, size.right / 100.0, size.bottom / 100.0};
    for (const TPaper& paper : Papers())
      if (std::abs(size.width / 100.0 - paper.Width) < 2 && std::abs(size.length / 100.0 - paper.Height) < 2)
        found.Code = paper.Code;
    return found;
  }

  void Submit(const std::string& queue, const std::string& title, const TPaper& paper, std::string_view pdf) override {
    const TDestination printer = Find(queue);
    if (!printer) Fail(queue, "The printer is not there, or the print service does not run.");
    printer->num_options = cupsAddOption(CUPS_MEDIA, paper.Media, printer->num_options, &printer->options);
    const TDestinationInfo info(cupsCopyDestInfo(CUPS_HTTP_DEFAULT, printer.get()));
    const std::string name = ToUtf8(title);
    int job = 0;
    if (info)
      cupsCreateDestJob(CUPS_HTTP_DEFAULT, printer.get(), info.get(), &job, name.c_str(), printer->num_options,
                        printer->options);
    if (!job) Fail(queue, LastError());
    if (Send(*printer, *info, job, name, pdf)) return;
    const std::string reason = LastError();
    cupsCancelDestJob(CUPS_HTTP_DEFAULT, printer.get(), job);
    Fail(queue, reason);
  }

 private:
  static bool Send(cups_dest_t& printer, cups_dinfo_t& info, int job, const std::string& name, std::string_view pdf) {
    if (cupsStartDestDocument(CUPS_HTTP_DEFAULT, &printer, &info, job, name.c_str(), CUPS_FORMAT_PDF, 0, nullptr, 1) !=
        HTTP_STATUS_CONTINUE)
      return false;
    const bool written = cupsWriteRequestData(CUPS_HTTP_DEFAULT, pdf.data(), pdf.size()) == HTTP_STATUS_CONTINUE;
    return cupsFinishDestDocument(CUPS_HTTP_DEFAULT, &printer, &info) <= IPP_STATUS_OK_CONFLICTING && written;
  }
};

TPrintSystem* stand_in = nullptr;

}  // namespace

TPrintSystem& PrintSystem() {
  static TCups cups;
  return stand_in ? *stand_in : cups;
}

void SetPrintSystem(TPrintSystem* system) { stand_in = system; }
