#include "app/message_box.h"
#include "app/program.h"
#include "platform/ui/application.h"

int main(int argc, char** argv) {
  TApplication application(argc, argv);
  application.OnException = [](TObject*, const std::exception& error) { Tell(error.what()); };
  const TProgram program;
  if (!program.Ready()) return 1;
  application.Run();
}
