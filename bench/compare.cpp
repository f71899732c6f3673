// Compares the database with SQLite on the same work. Each side works in a process of its own.
//
//   compare FOLDER            for the data; it has to be on a real disk, or flushes cost nothing
//   compare FOLDER ours       one side alone, for a profiler; or sqlite
#include "bench/compare.h"

#include <stdlib.h>

#include <chrono>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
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
  std::string Name;
  double Seconds, Sum;
};

void DoWork(TSide& side, const std::function<void(const TMeasured&)>& report) {
  const auto measure = [&](const char* name, const std::function<double()>& work) {
    const auto start = std::chrono::steady_clock::now();
    TMeasured measured = {name, 0, work()};
    measured.Seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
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

  measure("1. load 200,000 rows, 1,000 a transaction",
          [&] { return in_transactions_of(1000, Results, [&](int i) { side.Append(TClassResult(i)); }); });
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
  measure("7. write 5,000 texts of 8 KB",
          [&] { return in_transactions_of(100, Texts, [&](int i) { side.AppendText(i + 1, RichText(i, 1)); }); });
  measure("   change them",
          [&] { return in_transactions_of(100, Texts, [&](int i) { side.ChangeText(i + 1, RichText(i, 2)); }); });
  measure("   read them", [&] {
    double size = 0;
    for (int i = 0; i < Texts; ++i) size += static_cast<double>(side.ReadText(i * 7 % Texts + 1));
    return size;
  });
  measure("   change them as typing does",  // one digit more moves all that follows by a character
          [&] { return in_transactions_of(100, Texts, [&](int i) { side.ChangeText(i + 1, RichText(i, 10)); }); });
  measure("8. 50 filters on a text without an index", [&] {
    double sum = 0;
    for (int i = 0; i < 50; ++i) sum += side.FilterByRemark(RemarkNo(i * 9));
    return sum;
  });
}

double PeakMegabytes() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;)
    if (double kilobytes = 0; word == "VmHWM:" && status >> kilobytes) return kilobytes / 1024;
  return 0;
}

// One side, in this process. Each line: seconds, sum, name.
int Work(const std::string& side, std::string folder) {
  folder += "/compare_XXXXXX";
  if (!mkdtemp(folder.data())) return 1;
  int result = 0;
  try {
    const auto data = side == "ours" ? OpenOurs(folder) : OpenSQLite(folder);
    DoWork(*data, [](const TMeasured& one) {
      std::printf("%.6f %.17g %s\n", one.Seconds, one.Sum, one.Name.c_str());
      std::fflush(stdout);
    });
    std::printf("%.1f 0 peak memory\n", PeakMegabytes());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    result = 1;
  }
  std::filesystem::remove_all(folder);
  return result;
}

// The last line is the peak memory. Nothing: it has failed.
std::vector<TMeasured> Run(const std::string& program, const std::string& folder, const char* side) {
  std::vector<TMeasured> lines;
  FILE* output = popen(("'" + program + "' '" + folder + "' " + side).c_str(), "r");
  if (!output) return {};
  double seconds = 0, sum = 0;
  for (char name[80]; std::fscanf(output, "%lf %lf %79[^\n]", &seconds, &sum, name) == 3;)
    lines.push_back({name, seconds, sum});
  return pclose(output) == 0 ? lines : std::vector<TMeasured>();
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return std::fprintf(stderr, "compare FOLDER [ours|sqlite]\n"), 2;
  if (count > 2) return Work(arguments[2], arguments[1]);
  const auto sqlite = Run(arguments[0], arguments[1], "sqlite"), ours = Run(arguments[0], arguments[1], "ours");
  if (ours.empty() || ours.size() != sqlite.size()) return 1;
  std::printf("%-44s %12s %12s %7s\n", "", "ours", "SQLite", "ratio");
  bool same = true;
  for (std::size_t i = 0; i + 1 < ours.size(); ++i) {
    const TMeasured &a = ours[i], &b = sqlite[i];
    const bool equal = std::abs(a.Sum - b.Sum) <= 1e-9 * std::abs(a.Sum);
    same = same && equal;
    std::printf("%-44s %9.1f ms %9.1f ms %7.2f%s\n", a.Name.c_str(), a.Seconds * 1000, b.Seconds * 1000,
                b.Seconds / a.Seconds, equal ? "" : "  the results differ");
  }
  std::printf("%-44s %9.1f MB %9.1f MB\n", "peak memory", ours.back().Seconds, sqlite.back().Seconds);
  return !same;
}
