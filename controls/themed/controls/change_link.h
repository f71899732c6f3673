#pragma once

#include <algorithm>
#include <vector>

#include "platform/core/event.h"

// How a control hears that something it shares has changed. Either end may go first.
template <class Provider>
class TChangeLink {
 public:
  TChangeLink() = default;
  TChangeLink(const TChangeLink&) = delete;
  virtual ~TChangeLink() { Join(nullptr); }

  Provider* Sender = nullptr;  // set by the provider while the link is registered
  TNotifyEvent OnChange;
  virtual void Change() { OnChange(Sender); }

  void Join(Provider* provider) {  // in place of the one before
    if (Sender) Sender->UnregisterChanges(this);
    if (provider) provider->RegisterChanges(this);
  }
};

// The provider's end.
template <class Provider>
class TChangeLinks {
 public:
  using TLink = TChangeLink<Provider>;
  virtual ~TChangeLinks() { UnregisterAll(); }

  void RegisterChanges(TLink* link) {
    link->Join(nullptr);
    link->Sender = static_cast<Provider*>(this);
    links_.push_back(link);
  }
  void UnregisterChanges(TLink* link) {
    if (std::erase(links_, link)) link->Sender = nullptr;
  }
  virtual void NotifyLinks() {  // in the order in which they came
    for (TLink* link : std::vector(links_))
      if (std::ranges::count(links_, link)) link->Change();
  }

 protected:
  void UnregisterAll() {
    while (!links_.empty()) UnregisterChanges(links_.back());
  }

 private:
  std::vector<TLink*> links_;
};
