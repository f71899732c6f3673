#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/core/exceptions.h"
#include "platform/report/paper.h"

// Printing failed; the text says why.
struct EPrinter : Exception {
  using Exception::Exception;
};

struct TPrintQueue {
  std::string Name;     // the system's own bytes
  std::string Caption;  // what people read
  bool Default = false;
};

// What a printer has in its tray.
struct TQueuePaper {
  int Code = 0;                                     // 0: none that we know
  double Left = 0, Top = 0, Right = 0, Bottom = 0;  // the rim that it cannot print on, in millimetres
};

// The desktop's printers: CUPS, unless a test has put its own in front.
class TPrintSystem {
 public:
  virtual ~TPrintSystem() = default;
  virtual std::vector<TPrintQueue> Queues() = 0;  // none while no print service runs
  virtual TQueuePaper PaperOf(const std::string& queue) = 0;

  // Returns when the queue has the whole document. Raises EPrinter, and then nothing of it is printed.
  virtual void Submit(const std::string& queue, const std::string& title, const TPaper& paper,
                      std::string_view pdf) = 0;
};

TPrintSystem& PrintSystem();
void SetPrintSystem(TPrintSystem* system);  // null: CUPS again
