#include <algorithm>

#include "db/expression/expression_transfer.h"
#include "db/remote/remote_cursor.h"

// Filters work on the server. A text is parsed by the client and sent as a tree; for a routine the server calls back.

class TRemoteCursor::TRemoteFilter final : public TFilter {
 public:
  TRemoteFilter(TExpTokenPtr prepared_tree, TFilterCallback callback, const TRecordFilterOptions& options)
      : TFilter(std::move(prepared_tree), std::move(callback), options) {}
  using TFilter::active_, TFilter::optimize_level_;

  std::int32_t RemoteHandle = 0;
};

TFilter& TRemoteCursor::AddFilter(TExpTokenPtr prepared_tree, const TRecordFilterOptions& options) {
  if (!prepared_tree) Raise(ENGINE_INVALIDFILTER, {}, {}, "filter expression is invalid");
  const std::string tree =
      (GetServerVersion() >= 30400 ? WriteExpressionTree : WriteOldExpressionTree)(prepared_tree.get());
  TRemoteMessage request = Request(REQUEST_ADDEXPRFILTER);
  request.Put<std::int32_t>(tree.size()).PutText(tree).PutFlag(true);  // the filter owns the tree
  return InsertFilter(request, std::make_shared<TRemoteFilter>(std::move(prepared_tree), nullptr, options));
}

TFilter& TRemoteCursor::AddFilter(TFilterCallback callback, const TRecordFilterOptions& options) {
  if (!callback) Raise(ENGINE_INVALIDFILTER, {}, {}, "filter expression is invalid");
  return InsertFilter(Request(REQUEST_ADDCALLBACKFILTER),
                      std::make_shared<TRemoteFilter>(nullptr, std::move(callback), options));
}

TFilter& TRemoteCursor::InsertFilter(TRemoteMessage request, std::shared_ptr<TRemoteFilter> filter) {
  CheckFilterLimit();
  const TRecordFilterOptions& options = filter->Options();
  request.PutFlag(options.AtEnd).PutFlag(options.LargeRange);
  if (GetServerVersion() >= 31100) request.PutFlag(options.Estimate);
  TRemoteMessage reply = SendRequest(request);
  filter->RemoteHandle = reply.Get<std::int32_t>();
  if (!filter->IsCallback()) filter->optimize_level_ = reply.Get<std::uint8_t>();
  return *filters_.emplace_back(std::move(filter));
}

TRemoteMessage TRemoteCursor::FilterRequest(RemoteRequestCode code, const TFilter* filter) const {
  const auto found = std::ranges::find_if(filters_, [&](const auto& each) { return each.get() == filter; });
  if (filter && found == filters_.end()) Raise(ENGINE_NOSUCHFILTER);
  return RequestAt(code).Put<std::int32_t>(filter ? (*found)->RemoteHandle : 0);
}

// The caller forgets a dropped filter whatever this raises. The server has to forget it, too, or it would go on hiding
// records: when the link is down, the request is sent over the next connection.
void TRemoteCursor::DropFilter(TFilter* filter) {
  const TRemoteMessage request = FilterRequest(REQUEST_DROPFILTER, filter);
  const bool had_a_say = filter && filter->IsActive() && filter->IsCallback();
  std::erase_if(filters_, [&](const auto& each) { return !filter || each.get() == filter; });
  try {
    SendAndReadState(request);
  } catch (const EEngineError& error) {
    if (error.ErrorCode == ENGINE_NOSUCHFILTER) return Refresh();  // dropped already, by a request whose reply was lost
    if (IsLinkError(error)) Link().Release(request);
    throw;
  }
  if (had_a_say) AskRoutinesAnew();
}

void TRemoteCursor::DeactivateFilter(TFilter* filter) {
  const TRemoteMessage request = FilterRequest(REQUEST_DEACTIVATEFILTER, filter);
  const bool had_a_say = filter && filter->IsActive() && filter->IsCallback();
  for (const auto& each : filters_)
    if (!filter || each.get() == filter) each->active_ = false;
  SendAndReadState(request);
  if (had_a_say) AskRoutinesAnew();
}

void TRemoteCursor::ActivateFilter(TFilter* filter) {
  const TRemoteMessage request = FilterRequest(REQUEST_ACTIVATEFILTER, filter);
  std::vector<std::shared_ptr<TRemoteFilter>> activated;
  for (const auto& each : filters_)
    if ((!filter || each.get() == filter) && !std::exchange(each->active_, true)) activated.push_back(each);
  try {
    SendAndReadState(request);
  } catch (...) {
    for (const auto& each : activated) each->active_ = false;
    throw;
  }
}

// The server does not say which routine it means, so each answer is that of all active routines together.
bool TRemoteCursor::AskFilter(const std::uint8_t* record, int record_no) {
  bool asked = false;
  for (const auto& filter : std::vector(filters_)) {
    if (!filter->IsCallback() || !filter->IsActive()) continue;
    if (!filter->GetCallback()(*this, record, record_no)) return false;
    asked = true;
  }
  return asked;
}

// Activates the filter routines anew after one of them has gone. The server remembers what they have answered, and all
// of them had a part in each answer (AskFilter).
void TRemoteCursor::AskRoutinesAnew() {
  for (const auto& filter : std::vector(filters_))
    if (filter->IsCallback() && filter->IsActive() && filter->RemoteHandle != 0) ActivateFilter(filter.get());
}

// The server's clone has the same filters, under handles that the client does not know. For routines the server calls
// back all the same, so the clone needs them.
void TRemoteCursor::CopyFiltersTo(TRemoteCursor& clone) const {
  for (const auto& filter : filters_) {
    if (!filter->IsCallback() || !filter->IsActive()) continue;
    clone.filters_.push_back(std::make_shared<TRemoteFilter>(nullptr, filter->GetCallback(), filter->Options()));
    clone.filters_.back()->active_ = true;
  }
}

// Filters are dropped one by one: a request to drop all of them would also drop the statement's own WHERE.
void TRemoteCursor::BeginAnew() {
  saved_reply_ = TRemoteMessage();
  if (!blobs_.empty()) FreeAllBlobs(true);
  while (!filters_.empty()) DropFilter(filters_.back().get());
}
