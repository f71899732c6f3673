#pragma once

#include <memory>
#include <string>

// The work that both databases do, and the rows it is done with. Both sides get the same calls in the same order.

constexpr int Users = 50, VisitsOfUser = 800, ClassesOfVisit = 5, Shows = 60;
constexpr int Results = Users * VisitsOfUser * ClassesOfVisit;
constexpr int FirstDay = 31048;  // 1 January 1985, in days since 30 December 1899

constexpr int DayOfVisit(int visit) { return FirstDay + visit * 9; }
constexpr int ShowOfVisit(int user, int visit) { return (visit + user) % Shows + 1; }

// One class ridden at a show. They come as in life: day by day, and on each day one user after the other.
struct TClassResult {
  explicit TClassResult(int number);  // from 0

  int User, Day, Show, Class, Horse, Place, Riders, Judge, PointSystem;
  double PrizeMoney, ClassFee, Points;
  std::string Remark;
};

std::string RemarkNo(int number);               // there are 500 of them
std::string RichText(int number, int version);  // 8 KB

// What every measurement answers is compared between the two: the work was the same when the sums are.
class TSide {
 public:
  virtual ~TSide() = default;
  virtual void BeginTransaction() = 0;
  virtual void Commit() = 0;  // down to the disk, like every change outside a transaction

  virtual void Append(const TClassResult& result) = 0;
  virtual double FindByNumber(int number) = 0;  // the points
  virtual double WalkInDateOrder() = 0;         // sum of five fields of all rows
  virtual double ReadVisit(int user, int day) = 0;
  virtual double YearlyPoints(int user, int show, int year) = 0;
  virtual double FilterByRemark(const std::string& remark) = 0;  // sum of the numbers

  virtual void AppendText(int number, const std::string& text) = 0;
  virtual void ChangeText(int number, const std::string& text) = 0;
  virtual std::size_t ReadText(int number) = 0;  // its length
};

// In an empty folder.
std::unique_ptr<TSide> OpenOurs(const std::string& folder);
std::unique_ptr<TSide> OpenSQLite(const std::string& folder);
