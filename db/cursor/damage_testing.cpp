/*
 * Makes small sound tables, damages copies of their files by a seed, and runs on them what a
 * program would do: read, change, verify and repair. Engine errors are accepted answers; other
 * exceptions, crashes, endless loops and repairs that leave an unsound table are faults.
 * TTableDamage keeps the sound files in memory, and each try writes its damaged copy into a folder
 * of its own. TryDamage runs the seeds in child processes, so that a crash costs one seed and not
 * the whole run. Since a seed decides everything about a try, a reported one can be repeated.
 */
#include "db/cursor/damage_testing.h"

#include <signal.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <random>

#include "db/cursor/notes_testing.h"

namespace {

// In the order of TFiles: index 0, 1 and 2 mean these files throughout.
constexpr std::array<const char*, 3> Extensions = {".DAT", ".IDX", ".BLB"};
constexpr int NoteCount = 90;

// Four tables of the same fields: plain; compressed and descending indexes; the order of a language; scrambled.
TTableDefinition DefinitionOf(TTableDefinition notes, int kind) {
  if (kind == 1) {
    notes.Primary.Compression = ecDupByte;
    notes.Secondary[0].Compression = ecFull;
    notes.Secondary[0].Descending = true;
    notes.Secondary[1].Compression = ecTrailByte;
    notes.Secondary[1].FieldDescending[0] = true;
  }
  if (kind == 2) notes.Properties.LanguageID = 1031;
  if (kind == 3) {
    notes.Properties.Encrypted = true;
    notes.Properties.Password = "Star";
  }
  return notes;
}

// A test fixture used as a plain object, outside the test runner. The empty TestBody is there
// because GoogleTest leaves it pure virtual.
class TMaker : public TNotesTest {
 public:
  TTableDamage::TFiles Make(int kind) {
    session.AddPassword("Star");
    Create(DefinitionOf(Notes(), kind), "Notes");
    {
      // The block ends the cursor before the files are read.
      const auto notes = Open("Notes", [](TLocalCursor& cursor) { cursor.SetExclusive(true); });
      // 101 is prime, so the 90 keys all differ, and they don't come in order: 14 gives 98, 15
      // gives 4.
      for (int i = 1; i <= NoteCount; ++i) AppendNote(*notes, i * 7 % 101, "Note" + std::to_string(i), false);
      // These keys belong to notes 1, 2, 10 and 3. Their deletion leaves 86 records, and traces of
      // deleted ones in the files.
      for (const int gone : {7, 14, 70, 21}) {
        TTestRow row = Edit(*notes, gone);
        notes->DeleteRecord(row.Data(), false);
      }
    }
    TTableDamage::TFiles files;
    for (std::size_t i = 0; i < files.size(); ++i) {
      std::ifstream in(folder.Native + "Notes" + Extensions[i], std::ios::binary);
      files[i].assign(std::istreambuf_iterator<char>(in), {});
    }
    return files;
  }

 private:
  void TestBody() override {}
};

// --- Damage --------------------------------------------------------------------------------------------------------

class TMutator {
 public:
  // Changes the given files in place, so they must outlive this object.
  TMutator(std::uint32_t seed, TTableDamage::TFiles& files) : random_(seed), files_(files) {}

  std::string Damage() {
    std::string what;
    // One to three damages, each of which may hit what an earlier one left.
    for (int i = Upto(2); i >= 0; --i) what += DamageOnce() + "; ";
    return what;
  }

 private:
  // Both ends are included. A negative limit counts as 0, because the distribution needs its lower
  // bound not to exceed the upper.
  int Upto(int most) { return std::uniform_int_distribution<int>(0, std::max(most, 0))(random_); }

  std::string DamageOnce() {
    const int number = Upto(2);
    std::string& file = files_[static_cast<std::size_t>(number)];
    const int size = static_cast<int>(file.size());
    // From 16 bytes on, every position chosen below leaves at least 8 bytes behind it, enough for
    // the largest number written.
    if (size < 16) return "nothing";
    const int unit = number == 1 ? 4096 : 64;  // of pages, and of blocks
    const int header = number == 1 ? 4096 : number == 2 ? 18 : 127 + 768 * 6;
    // Half of it where it hurts: in headers, and at the beginning of pages and blocks.
    const int where = Upto(3);
    // One quarter each goes to the header and to the starts of units, the rest anywhere. In an
    // index file of 16384 bytes, Upto(4) may give 4 and thus its very end, which the minimum pulls
    // back to 16376.
    const int at = where == 0   ? Upto(std::min(header, size) - 8)
                   : where == 1 ? std::min(Upto(size / unit) * unit + (number == 2 ? 0 : Upto(16)), size - 8)
                                : Upto(size - 8);
    const std::string place = std::string(Extensions[static_cast<std::size_t>(number)]) + "@" + std::to_string(at);
    switch (const int how = Upto(9)) {
      case 0: file[static_cast<std::size_t>(at)] ^= static_cast<char>(1 << Upto(7)); return place + " bit";
      case 1:
      case 2: file[static_cast<std::size_t>(at)] = static_cast<char>(Upto(255)); return place + " byte";
      case 3:
      case 4:
      case 5: {
        constexpr std::int32_t values[] = {0,         1,           2,          3,        -1,      5,
                                           64,        255,         0x7FFF,     0xFFFF,   0x10000, INT32_MAX,
                                           INT32_MIN, 200'000'000, 0x01010101, 1'000'000};
        std::int32_t value = values[Upto(15)];
        // Moves the number found there by -2 to 2, which gives nearly right values that a rough
        // check would let through.
        if (how == 5) value = Load<std::int32_t>(&file[static_cast<std::size_t>(at)]) + Upto(4) - 2;
        // Two bytes take the first half of the value in memory: on a little-endian machine 0x10000
        // then writes 0.
        const int bytes = Upto(1) ? 4 : 2;
        std::memcpy(&file[static_cast<std::size_t>(at)], &value, static_cast<std::size_t>(bytes));
        return place + " number " + std::to_string(value);
      }
      case 6: {
        // One time in eight the file is emptied. Otherwise it ends at the chosen byte, at the
        // start of its unit, or up to a unit and a byte before its old end. That last one can fall
        // below 0 in a short file, hence the clamp.
        const int cut = Upto(7) == 0 ? 0 : Upto(3) == 0 ? at : Upto(1) ? at / unit * unit : size - 1 - Upto(unit);
        file.resize(static_cast<std::size_t>(std::clamp(cut, 0, size)));
        return place + " cut to " + std::to_string(file.size());
      }
      case 7:
      case 8: {
        // If the size is a multiple of the unit, `other` may be the end of the file; count is then
        // 0 and nothing changes. The last unit may be shorter than the others.
        const int other = Upto(size / unit) * unit, here = at / unit * unit;
        const int count = std::min({unit, size - other, size - here});
        for (int i = 0; i < count; ++i) {
          char& a = file[static_cast<std::size_t>(here + i)];
          char& b = file[static_cast<std::size_t>(other + i)];
          if (how == 7)
            std::swap(a, b);
          else
            a = b;
        }
        return place + (how == 7 ? " swapped with " : " copied from ") + std::to_string(other);
      }
      default:
        // One time in four the file grows by up to 9000 equal bytes; otherwise up to 600 bytes
        // become zero, but not past its end.
        if (Upto(3) == 0)
          file.append(static_cast<std::size_t>(Upto(9000)), static_cast<char>(Upto(255)));
        else
          std::fill_n(&file[static_cast<std::size_t>(at)], std::min(Upto(600), size - at), '\0');
        return place + " filled";
    }
  }

  std::mt19937 random_;
  TTableDamage::TFiles& files_;
};

// --- What programs do with a table ---------------------------------------------------------------------------------

class TProgram {
 public:
  // Keeps a reference to `tell`, which must outlive this object and may be empty. The password is
  // added for every table, though only one kind needs it.
  TProgram(const std::string& path, const std::function<void(const std::string&)>& tell) : tell_(tell) {
    session_.AddPassword("Star");
    session_.ChangeSettings({{.LockRetryCount = 0}});
    database_ = session_.OpenDatabase("", path);
  }

  // Runs a step, which may fail with an error of the engine, and with nothing else.
  bool Do(const char* name, const std::function<void()>& step) {
    // After a fault all further steps are skipped, so the report names the first one and not what
    // followed from it.
    if (!Fault.empty()) return false;
    if (tell_) tell_(name);
    try {
      step();
      return true;
    } catch (const EEngineError& error) {
      if (tell_) tell_(std::string("  ") + error.what());
    } catch (const std::exception& error) {
      // Exceptions from outside the engine, such as std::bad_alloc, are faults. What isn't a
      // std::exception ends the process and is left to TryDamage.
      Fault = std::string(name) + ": " + error.what();
    }
    return false;
  }

  std::unique_ptr<TLocalCursor> Cursor(bool exclusive) {
    auto cursor = std::make_unique<TLocalCursor>(database_);
    cursor->SetTableName("Notes");
    cursor->SetExclusive(exclusive);
    return cursor;
  }

  // Returns the number of records read. With `blobs`, BLOBs are read as well, and their contents
  // are dropped: only errors and crashes matter.
  int Walk(TLocalCursor& cursor, bool blobs) {
    TTestRow row(cursor);
    cursor.SetToBegin();
    int count = 0;
    for (; cursor.GetNextRecord(row.Data()) == ENGINE_NONE; ++count) {
      for (int field = 1; blobs && field <= cursor.GetFieldCount(); ++field) {
        if (!cursor.GetFieldDesc(field).IsBlob()) continue;
        int size = 0, read = 0;
        if (cursor.OpenBlob(field, row.Data(), {}, size) != ENGINE_NONE) continue;
        // The size comes from a damaged table. A negative one becomes huge here and makes
        // std::string throw, which Do counts as a fault.
        std::string contents(static_cast<std::size_t>(size), '\0');
        cursor.GetBlob(field, row.Data(), 0, size, contents.data(), read);
        cursor.FreeBlob(field, row.Data());
      }
    }
    return count;
  }

  // Each part is a step of its own, so an engine error in one index or filter doesn't keep the
  // others from being tried. BLOBs are read only along index 0, as they are the same in every
  // order.
  void Read(TLocalCursor& cursor) {
    for (int index = 0; index <= cursor.GetIndexCount(); ++index) {
      Do("walk", [&] {
        cursor.SwitchToIndex(index);
        Walk(cursor, index == 0);
      });
      Do("walk back", [&] {
        TTestRow row(cursor);
        cursor.SetToEnd();
        while (cursor.GetPriorRecord(row.Data()) == ENGINE_NONE) {
        }
      });
      Do("find", [&] {
        TTestRow row(cursor);
        cursor.SetToRecordNumber(40);
        if (cursor.GetCurrentRecord(row.Data(), false) != ENGINE_NONE) return;
        cursor.FindRecord(row.Data(), {.Nearest = true});
        // From the found record to the open end. The range is reset in a separate step, which also
        // runs if this one fails halfway.
        cursor.SetRangeToRecords(row.Data(), 1, nullptr, 0);
        Walk(cursor, false);
      });
      Do("reset the range", [&] { cursor.ResetRange(); });
    }
    for (const char* filter : {"Number > 20 AND Name LIKE 'Note%'", "TEXTSEARCH('word700' IN Text)", "Age = 3"}) {
      Do(filter, [&] {
        cursor.ActivateFilter(&cursor.AddFilter(filter, {}));
        Walk(cursor, false);
      });
      Do("drop the filter", [&] { cursor.DropFilter(nullptr); });
    }
    Do("read in record order", [&] {
      cursor.SwitchToIndex(RecordOrder);
      Walk(cursor, false);
    });
    Do("back to the primary index", [&] { cursor.SwitchToIndex(0); });
  }

  static void Write(TLocalCursor& cursor, TTestRow& row, const std::string& text) {
    const int field = cursor.GetTableFieldNumber("Text");
    int size = 0;
    if (cursor.OpenBlob(field, row.Data(), {.Write = true, .FreeWithRecord = true}, size) != ENGINE_NONE) return;
    // Emptied first, or a shorter text would leave the end of the old one behind.
    cursor.TruncateBlob(field, row.Data(), 0);
    cursor.PutBlob(field, row.Data(), 0, static_cast<int>(text.size()), text.data());
  }

  // Damaged definitions may call the fields something else, or give them another type.
  static bool HasNotesFields(const TLocalCursor& cursor) {
    const auto is = [&](const char* name, EngineFieldType type) {
      const TFieldDesc* field = cursor.FindTableFieldDesc(name);
      return field && field->Type == type && (type != eftString || field->Size >= 20);
    };
    return is("Number", eftInt32) && is("Name", eftString) && is("Age", eftInt32) && is("Text", eftBlob);
  }

  void Append(TLocalCursor& cursor, int number) {
    TTestRow row(cursor);
    row.Set("Number", number).Set("Name", "New" + std::to_string(number)).Set("Age", 5);
    Write(cursor, row, std::string(300, 'n'));
    cursor.AppendRecord(row.Data(), true);
  }

  void Change(TLocalCursor& cursor) {
    if (!Fault.empty() || !HasNotesFields(cursor)) return;
    // The sound tables have keys up to 100, so 1000 to 1002 are new.
    for (int i = 0; i < 3; ++i) Do("append", [&] { Append(cursor, 1000 + i); });
    for (int i = 0; i < 3; ++i) {
      Do("modify", [&] {
        TTestRow row(cursor);
        // Modifies at 10, 30 and 50 and deletes at 5, 25 and 45. The new texts have 0, 400 and 800
        // bytes, so an empty one is tried too.
        cursor.SetToRecordNumber(10 + 20 * i);
        if (cursor.GetCurrentRecord(row.Data(), true) != ENGINE_NONE) return;
        Write(cursor, row, std::string(static_cast<std::size_t>(400 * i), 'm'));
        cursor.ModifyRecord(row.Set("Name", "Changed" + std::to_string(i)).Data(), true, true);
      });
      // Runs even after a failed step, so that a record left in editing doesn't disturb the next
      // one.
      Do("cancel", [&] { cursor.CancelRecord(); });
      Do("delete", [&] {
        TTestRow row(cursor);
        cursor.SetToRecordNumber(5 + 20 * i);
        if (cursor.GetCurrentRecord(row.Data(), true) == ENGINE_NONE) cursor.DeleteRecord(row.Data(), true);
      });
      Do("cancel", [&] { cursor.CancelRecord(); });
    }
  }

  // Whether the table is said to be sound. `mended`: nothing was found that can't be.
  bool Check(bool verify_only, bool& sound, bool& mended) {
    const auto cursor = Cursor(true);
    mended = true;
    last_finding_.clear();
    cursor->OnRepairLog = [&](TDataCursor&, const std::string& line) {
      if (tell_) tell_("    " + line);
      if (line.find("cannot be fixed") != line.npos || line.find("Unexpected error") != line.npos) mended = false;
      if (line.find("completed at") == line.npos) last_finding_ = line;
    };
    return Do(verify_only ? "verify" : "repair", [&] { sound = cursor->VerifyRepairTable(verify_only, false, false); });
  }

  // A repaired table is sound, and can be worked with.
  // `records`: how many there must be; -1: nobody knows.
  void UseRepaired(int records) {
    bool sound = false, mended = false;
    if (!Check(true, sound, mended) || !sound) return Blame("not sound after its repair: " + last_finding_);
    const auto cursor = Cursor(false);
    if (!Do("open the repaired table", [&] { cursor->OpenCursor(); })) return Blame("can't be opened after its repair");
    if (records >= 0 && cursor->GetTableRecordCount() != records) return Blame("has lost records in its repair");
    for (int index = 0; index <= cursor->GetIndexCount(); ++index) {
      const bool read = Do("read the repaired table", [&] {
        cursor->SwitchToIndex(index);
        // Blame inside a step doesn't make it fail, but the fault it sets makes the next Do return
        // false, and Blame keeps the first message.
        if (Walk(*cursor, true) != cursor->GetTableRecordCount()) Blame("has not all its records after its repair");
      });
      if (!read) return Blame("can't be read after its repair");
    }
    Do("back to the primary index", [&] { cursor->SwitchToIndex(0); });
    if (!HasNotesFields(*cursor)) return;
    const bool appended = Do("append to the repaired table", [&] {
      try {
        Append(*cursor, 5000);
      } catch (const EEngineError& error) {  // a limit of a field may have become any other one
        if (error.ErrorCode < ENGINE_MINVALERR || error.ErrorCode > ENGINE_REQDERR) throw;
      }
    });
    if (!appended) Blame("can't be changed after its repair");
    // The check needs the table for itself, so this cursor must be closed before it.
    cursor->CloseCursor();
    if (!Check(true, sound, mended) || !sound) Blame("not sound after a change: " + last_finding_);
  }

  void Blame(const std::string& fault) {
    if (Fault.empty()) Fault = fault;
  }

  std::string Fault;

 private:
  const std::function<void(const std::string&)>& tell_;
  TDataSession session_;
  std::shared_ptr<TLocalDirectory> database_;
  std::string last_finding_;
};

}  // namespace

// The tables are made once, because every try only needs a copy of their files.
TTableDamage::TTableDamage() {
  for (int kind = 0; kind < Kinds; ++kind) sound_[static_cast<std::size_t>(kind)] = TMaker().Make(kind);
}

// The remainder of the seed by Kinds picks the table, and the quotient picks the rest. With four
// kinds, seed 26 takes kind 2 and a quotient of 6: marked as older (6 % 5 is 1) with version byte
// 3, files left empty are missing (6 % 3 is 0), and the table is changed (6 % 2 is 0) through a
// shared cursor (6 % 4 is 2).
std::string TTableDamage::Try(std::uint32_t seed, const std::function<void(const std::string&)>& tell) const {
  // Declared before the program, and so destroyed after it, when the table is no longer in use.
  const TTestFolder folder;
  TFiles files = sound_[seed % Kinds];
  const std::string damage = TMutator(seed, files).Damage();
  if (tell) tell(damage);
  // Some are taken for tables of an older version, which had other records and BLOBs.
  const bool older = seed / Kinds % 5 == 1 && files[0].size() > 8;
  if (older) files[0][8] = static_cast<char>(4 - seed / Kinds / 5 % 5);
  for (std::size_t i = 0; i < files.size(); ++i)
    if (!files[i].empty() || seed / Kinds % 3 != 0)  // or it is missing
      std::ofstream(folder.Native + "Notes" + Extensions[i], std::ios::binary) << files[i];

  TProgram program(folder.Path, tell);
  // An upgrade may fail with an engine error. The table is then used as it stands.
  if (older) program.Do("upgrade", [&] { program.Cursor(true)->UpgradeTable(); });
  const bool change = seed / Kinds % 2 == 0;
  if (change) {
    const auto cursor = program.Cursor(seed / Kinds % 4 == 0);
    if (program.Do("open", [&] { cursor->OpenCursor(); })) {
      program.Read(*cursor);
      program.Change(*cursor);
    }
    program.Do("close", [&] { cursor->CloseCursor(); });
  }
  bool sound = false, mended = false;
  // Verified before the repair, because a table that passes must also be repairable.
  const bool verified = program.Check(true, sound, mended);
  const bool was_sound = verified && sound;
  const bool repaired = program.Check(false, sound, mended);
  if (was_sound && !repaired) program.Blame("a sound table can't be repaired");
  // If the .DAT file is as it was and nothing changed the table, damage to the other two files
  // must not cost a record: all 86 have to be there.
  const bool has_all = !change && !older && files[0] == sound_[seed % Kinds][0];
  if (repaired && mended) program.UseRepaired(has_all ? NoteCount - 4 : -1);
  return program.Fault.empty() ? "" : damage + program.Fault;
}

// Returns one line for each fault, or nothing. Parent and child share a counter and the text of
// the faults, so both outlive a child that dies.
std::string TryDamage(const TTableDamage& damage, std::uint32_t first_seed, int count) {
  struct TShared {
    std::atomic<int> Done;
    char Faults[1 << 16];
  };
  void* memory = mmap(nullptr, sizeof(TShared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) return "No memory to share";
  // The braces clear Faults, which strlen and strcat below rely on.
  TShared& shared = *new (memory) TShared{};
  std::string faults;
  const auto seed_at = [&](int at) { return "seed " + std::to_string(first_seed + static_cast<std::uint32_t>(at)); };
  // A child goes through the seeds until it is done or dies. Done moves on only after a seed is
  // finished, so after a crash it still names the guilty one; the parent reports that seed, steps
  // over it and starts a new child.
  while (shared.Done < count) {
    const int child = fork();
    if (child == 0) {
      for (; shared.Done < count; ++shared.Done) {
        constexpr itimerval most{{}, {60, 0}};  // seconds of the processor, however busy the machine is
        // Set anew for each seed. When the time is used up, SIGPROF ends the child, which the
        // parent reports as a try without end.
        setitimer(ITIMER_PROF, &most, nullptr);
        const std::string fault = damage.Try(first_seed + static_cast<std::uint32_t>(shared.Done));
        if (fault.empty()) continue;
        const std::string line = seed_at(shared.Done) + ": " + fault + "\n";
        const std::size_t used = std::strlen(shared.Faults);
        // A line that no longer fits is left out whole.
        if (used + line.size() < sizeof shared.Faults) std::strcpy(shared.Faults + used, line.c_str());
      }
      rusage used;
      getrusage(RUSAGE_SELF, &used);
      // Linux counts this in kilobytes, so the limit is about 4 GB. It is the peak of the whole
      // child, and therefore no seed can be named.
      if (used.ru_maxrss > 4'000'000) std::strcat(shared.Faults, "too much memory was used\n");
      // Leaves without the destructors and exit handlers that the child inherited from the test
      // process, and without writing its buffered output a second time.
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == 0) break;
    faults += seed_at(shared.Done) + ": " +
              (WIFSIGNALED(status) && WTERMSIG(status) == SIGPROF ? "does not come to an end" : "crashed") + "\n";
    ++shared.Done;
  }
  faults += shared.Faults;
  munmap(memory, sizeof(TShared));
  return faults;
}
