#pragma once

#include <functional>
#include <string>

// What the program tells the upgrade about itself.
struct TUpgradeHost {
  std::string VersionText;
  bool AllTablesInBrowseMode = false;
  std::function<void(const std::string&)> ShowMsg;
};

// Tells which version runs, and how a newer one is installed. Nothing is fetched. Refuses while something is being
// edited.
void ShowUpgradeDialog(const TUpgradeHost& host);
