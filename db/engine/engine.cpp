/*
 * Keeps one session that the process owns and a pointer to the current one. A session set from
 * outside is not owned and must live as long as it is current.
 */
#include "db/engine/engine.h"

#include <memory>

#include "db/engine/data_session.h"
#include "db/values/engine_error.h"

namespace {

std::unique_ptr<TDataSession> engine_session;
TDataSession* current_session = nullptr;

}  // namespace

void StartEngine() {
  // A second start returns here and leaves the current session as it is.
  if (engine_session) return;
  engine_session = std::make_unique<TDataSession>();
  current_session = engine_session.get();
}

void StopEngine() {
  current_session = nullptr;
  engine_session.reset();
}

TDataSession& GetEngineSession() {
  if (!current_session) RaiseEngineError(ENGINE_NOTINITIALIZED);
  return *current_session;
}

void SetCurrentSession(TDataSession& session) { current_session = &session; }
