// The program itself, but it ends at the next key or press once a window does not show what it holds, and says where.
#include <cstdlib>
#include <iostream>

#include "app/program.h"
#include "platform/ui/testing.h"

int main(int argc, char** argv) {
  TApplication application(argc, argv);
  application.OnException = [](TObject*, const std::exception& error) { TProgram::Report(error); };
  WatchScreen([](const std::string& place) {
    std::cerr << "Not painted again: " << place << std::endl;
    std::_Exit(1);
  });
  const TProgram program;
  if (!program.Ready()) return 1;
  application.Run();
}
