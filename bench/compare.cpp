// Compares the database with SQLite on the same work. Each side works in a process of its own.
//
//   compare FOLDER            for the data; it has to be on a real disk, or flushes cost nothing
//   compare FOLDER ours       one side alone, for a profiler; or sqlite
#include "bench/compare.h"

#include <stdlib.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <functional>
#include <random>
#include <vector>

TClassResult::TClassResult(int number) {
  const int ridden = number % ClassesOfVisit, visit = number / ClassesOfVisit / Users;
  User = number / ClassesOfVisit % Users + 1;
  Day = DayOfVisit(visit);
  Show = ShowOfVisit(User, visit);
  Class = (visit + ridden) % 40 + 1;
  Horse = User * 3 - ridden % 3;
  Place = (number * 7 + visit) % 9;
  Riders = 12;
  Judge = (visit + ridden) % 80 + 1;
  PointSystem = 2;
  PrizeMoney = ridden * 5.5;
  ClassFee = 12.25;
  Points = Place > 0 && Place < 7 ? 7 - Place : 0;
  Remark = RemarkNo(number * 37 % 500);
}

std::string RemarkNo(int number) { return "Went well, remark no. " + std::to_string(number); }

std::string RichText(int number, int version) {
  static const std::string words = [] {
    std::string text;
    for (int word = 0; text.size() < 8192; ++word) text += "word " + std::to_string(word * word % 1000) + " ";
    return text;
  }();
  std::string text = "{\\rtf1\\ansi entry " + std::to_string(number) + ", version " + std::to_string(version) + " ";
  text.append(words, 0, 8191 - text.size());
  return text + "}";
}

namespace {

struct TMeasured {
  char Name[48];
  double Seconds, Sum;
};

void DoWork(TSide& side, const std::function<void(const TMeasured&)>& report) {
  const auto measure = [&](const char* name, const std::function<double()>& work) {
    const auto start = std::chrono::steady_clock::now();
    TMeasured measured = {{}, 0, work()};
    measured.Seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    std::strncpy(measured.Name, name, sizeof measured.Name - 1);
    report(measured);
  };
  const auto in_transactions_of = [&](int size, int count, const std::function<void(int)>& work) {
    for (int i = 0; i < count; ++i) {
      if (i % size == 0) side.BeginTransaction();
      work(i);
      if (i % size == size - 1 || i == count - 1) side.Commit();
    }
    return 0.0;
  };

  measure("1. load 200,000 rows, 1,000 a transaction", [&] {
    return in_transactions_of(1000, Results, [&](int i) { side.Append(TClassResult(i)); });
  });
  constexpr int Posts = 2000;
  measure("2. 2,000 single posts, each durable", [&] {
    for (int i = 0; i < Posts; ++i) side.Append(TClassResult(Results + i));
    return 0.0;
  });
  measure("3. 200,000 look-ups by number", [&] {
    std::minstd_rand random(1);
    double sum = 0;
    for (int i = 0; i < Results; ++i) sum += side.FindByNumber(static_cast<int>(random() % Results) + 1);
    return sum;
  });
  measure("4. walk all rows in date order", [&] { return side.WalkInDateOrder(); });
  measure("5. 40,000 ranges of user and visit", [&] {
    double sum = 0;
    for (int user = 1; user <= Users; ++user)
      for (int visit = 0; visit < VisitsOfUser; ++visit) sum += side.ReadVisit(user, DayOfVisit(visit));
    return sum;
  });
  measure("6. yearly points of 500 user-show pairs", [&] {
    double sum = 0;
    for (int i = 0; i < 500; ++i) sum += side.YearlyPoints(i % Users + 1, i * 7 % Shows + 1, 1985 + i % 19);
    return sum;
  });
  constexpr int Texts = 5000;
  measure("7. write 5,000 texts of 8 KB", [&] {
    return in_transactions_of(100, Texts, [&](int i) { side.AppendText(i + 1, RichText(i, 1)); });
  });
  measure("   change them", [&] {
    return in_transactions_of(100, Texts, [&](int i) { side.ChangeText(i + 1, RichText(i, 2)); });
  });
  measure("   read them", [&] {
    double size = 0;
    for (int i = 0; i < Texts; ++i) size += static_cast<double>(side.ReadText(i * 7 % Texts + 1));
    return size;
  });
  measure("8. 50 filters on a text without an index", [&] {
    double sum = 0;
    for (int i = 0; i < 50; ++i) sum += side.FilterByRemark(RemarkNo(i * 9));
    return sum;
  });
}

struct TOutcome {
  std::vector<TMeasured> Measured;
  double PeakMegabytes = 0;
  bool Done = false;
};

TOutcome Run(std::unique_ptr<TSide> (*open)(const std::string&), const std::string& parent) {
  std::string folder = parent + "/compare_XXXXXX";
  int channel[2];
  if (!mkdtemp(folder.data()) || pipe(channel) != 0) return {};
  const pid_t child = fork();
  if (child == 0) {
    close(channel[0]);
    int result = 0;
    try {
      const auto side = open(folder);
      DoWork(*side, [&](const TMeasured& one) {
        if (write(channel[1], &one, sizeof one) != sizeof one) throw std::runtime_error("Nobody listens");
      });
    } catch (const std::exception& error) {
      std::fprintf(stderr, "%s\n", error.what());
      result = 1;
    }
    _exit(result);
  }
  close(channel[1]);
  TOutcome outcome;
  for (TMeasured one; read(channel[0], &one, sizeof one) == sizeof one;) outcome.Measured.push_back(one);
  close(channel[0]);
  int status = 0;
  rusage used = {};
  outcome.Done = wait4(child, &status, 0, &used) == child && status == 0;
  outcome.PeakMegabytes = static_cast<double>(used.ru_maxrss) / 1024;
  std::filesystem::remove_all(folder);
  return outcome;
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return std::fprintf(stderr, "compare FOLDER [ours|sqlite]\n"), 2;
  if (count > 2) {
    const TOutcome one = Run(arguments[2] == std::string("ours") ? OpenOurs : OpenSQLite, arguments[1]);
    for (const TMeasured& line : one.Measured) std::printf("%-44s %9.1f ms\n", line.Name, line.Seconds * 1000);
    std::printf("%-44s %9.1f MB\n", "peak memory", one.PeakMegabytes);
    return !one.Done;
  }
  const TOutcome sqlite = Run(OpenSQLite, arguments[1]), ours = Run(OpenOurs, arguments[1]);
  if (!ours.Done || !sqlite.Done) return 1;
  std::printf("%-44s %12s %12s %7s\n", "", "ours", "SQLite", "ratio");
  bool same = true;
  for (std::size_t i = 0; i < ours.Measured.size(); ++i) {
    const TMeasured &a = ours.Measured[i], &b = sqlite.Measured[i];
    const bool equal = std::abs(a.Sum - b.Sum) <= 1e-9 * std::abs(a.Sum);
    same = same && equal;
    std::printf("%-44s %9.1f ms %9.1f ms %7.2f%s\n", a.Name, a.Seconds * 1000, b.Seconds * 1000, b.Seconds / a.Seconds,
                equal ? "" : "  the results differ");
  }
  std::printf("%-44s %9.1f MB %9.1f MB\n", "peak memory", ours.PeakMegabytes, sqlite.PeakMegabytes);
  return !same;
}
