#include "app/program.h"
#include "platform/ui/application.h"

int main(int argc, char** argv) {
  TApplication application(argc, argv);
  application.OnException = [](TObject*, const std::exception& error) { TProgram::Report(error); };
  const TProgram program;
  if (!program.Ready()) return 1;
  application.Run();
}
