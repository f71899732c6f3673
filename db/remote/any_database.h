#pragma once

#include <memory>

class TDataCursor;
class TDataDirectory;
class TQueryStatement;

// A closed cursor, or a statement without a text, of the kind that the database needs: local or remote.
std::unique_ptr<TDataCursor> MakeCursor(const std::shared_ptr<TDataDirectory>& database);
std::unique_ptr<TQueryStatement> MakeStatement(const std::shared_ptr<TDataDirectory>& database);
