#include "db/cursor/new_data_file.h"

#include "db/cursor/whole_table.h"

std::string NewDataFile(const TDataCursor& cursor, const TTableDesign& design) {
  const auto* local = dynamic_cast<const TLocalCursor*>(&cursor);
  if (!local) return {};
  TWorkTable work(*local);
  work.Create(design);
  TDataFile& file = work.Cursor.Table().Data();
  std::string contents(static_cast<std::size_t>(file.GetSize()), '\0');
  file.Read(0, contents.data(), static_cast<int>(contents.size()));
  return contents;
}
