#pragma once

class TDataSession;

// The database engine of this process has a session for all that bring none of their own.
void StartEngine();  // does nothing when the engine runs
void StopEngine();   // ends the engine's session

// The current session: the engine's, until SetCurrentSession puts another one in its place. 10758: the engine has not
// been started.
TDataSession& GetEngineSession();
void SetCurrentSession(TDataSession& session);
