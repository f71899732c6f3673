#pragma once

#include <memory>

class TDataCursor;
class TDataDirectory;
class TQueryStatement;

// Make a closed cursor, and a statement without a text, for a database of this computer or of a server.
std::unique_ptr<TDataCursor> MakeCursor(const std::shared_ptr<TDataDirectory>& database);
std::unique_ptr<TQueryStatement> MakeStatement(const std::shared_ptr<TDataDirectory>& database);
