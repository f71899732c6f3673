#pragma once

#include <cstdint>
#include <string>

// What windows and paper say about visits.

std::string VisitShowName();  // the show of the current visit
std::string VisitYear();      // in which it was

std::string PlaceText(std::int64_t place);  // "2nd Place"

// The sign of the money always stands in front.
std::string MoneyText(double amount);      // in a sentence or as a total: "$1,234.5"
std::string PrintedMoney(double amount);   // "$1,234.50"
std::string PrintedPoints(double points);  // "4.5 Points"

// The titles of printed documents become the names of their files: no two riders, shows or days have the same.
std::string RiderTitle(const std::string& what);                             // "Anna Journal 2025-06-14"
std::string VisitTitle(const std::string& what, const char* date = "yyyy");  // "Anna Spring Fair Points 2025"
