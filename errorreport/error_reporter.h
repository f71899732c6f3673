#pragma once

#include <exception>
#include <string>

// Failures that nobody foresaw, and crashes, are written to a log: version, time, kind and calls. Never their message,
// which may quote what somebody wrote. Nothing is sent anywhere. The oldest entries go when the log grows long.
class TErrorReporterOptions {
 public:
  // The folder of the log; from now on crashes are written there too. Empty: there is no log.
  void SetOutputPath(const std::string& folder);
  const std::string& OutputPath() const { return folder_; }
  std::string LogFile() const { return folder_.empty() ? "" : folder_ + "Failures.LOG"; }

  std::string Version;  // what the entries call the program: set it first

 private:
  std::string folder_;
};
TErrorReporterOptions& CurrentErrorReporterOptions();

// Writes an entry for the exception that is being handled, before anything else is thrown. False: it could not.
bool LogFailure(const std::exception& error);

// The program has crashed since this was last asked.
bool TakeCrash();
