/*
 * Picks one of two resource texts by the host's flag and lets the host show it.
 */
#include "updater/upgrade.h"

#include "platform/core/format.h"
#include "platform/core/resources.h"

namespace {

constexpr int txSaveOrCancel = 65080, txHowToUpgrade = 65180;

}  // namespace

void ShowUpgradeDialog(const TUpgradeHost& host) {
  // ShowMsg must be set, as calling an empty std::function throws.
  host.ShowMsg(host.AllTablesInBrowseMode ? Format(LoadStr(txHowToUpgrade), host.VersionText)
                                          : LoadStr(txSaveOrCancel));
}
