/*
 * Builds an index in memory that tests can fill, inspect and reopen. A test first defines the key
 * format, then passes the one cursor to the operations of the file, and the fields of that cursor
 * decide how keys compare and how often a read lock reports a change. Reopening takes the tree
 * through the bytes of the file, so what a test reads afterwards comes from what was written.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "db/storage/index_file.h"
#include "db/storage/storage_context.h"
#include "db/values/key_encoding.h"

// An index file in memory, with a table and a cursor that have only what pages ask of them.

struct TTestIndexDirectory : TStorageDirectory {
  std::string Path, Name = "Diary";
  TStorageSettings Values;
  const std::string& GetPath() const override { return Path; }
  const std::string& GetName() const override { return Name; }
  const TStorageSettings& Settings() const override { return Values; }
  std::string GetPrivateDir() const override { return "\\tmp\\"; }
};

struct TTestIndexTable : TTableOfFiles {
  // Mutable because Directory() is const and still hands out a reference that can be changed.
  mutable TTestIndexDirectory Folder;
  std::string Name = "Horses";
  std::vector<TFieldDesc> Fields;
  bool Encrypted = false, Keeps = false, Written = false;

  TStorageDirectory& Directory() const override { return Folder; }
  const std::string& GetTableName() const override { return Name; }
  bool IsExclusive() const override { return true; }
  bool KeepsChanges() const override { return Keeps; }
  void MarkWritten() override { Written = true; }
  bool WrittenSinceOpened() const override { return Written; }
  bool IsEncrypted() const override { return Encrypted; }
  const TFieldDesc* FindFieldDescByNumber(int number) const override {
    for (const TFieldDesc& field : Fields)
      if (field.Number == number) return &field;
    return nullptr;
  }

  void AddField(int number, EngineFieldType type, int size = 0, EngineFieldSubType sub_type = estNone) {
    TFieldDesc field;
    field.Number = number;
    field.Name = "F" + std::to_string(number);
    field.Type = type;
    field.SubType = sub_type;
    // The cast keeps the low eight bits, so sizes have to lie within 0 to 255; 256 would become 0.
    field.Size = static_cast<std::uint8_t>(size);
    SetFieldDataSize(field);
    Fields.push_back(field);
  }
};

struct TTestIndexCursor : TStorageCursor {
  int IndexNo = PrimaryIndex;
  int Order = 1;           // of the keys: as their bytes, or the other way round
  bool TellsOrder = true;  // or lets pages ask CompareKeys
  int Changes = 0;         // how often ReadLock finds the table changed
  std::vector<std::string> Log;

  int GetIndexNo() const override { return IndexNo; }
  int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int size) const override {
    return CompareKeyBytes(a, b, size, Order < 0);
  }
  int KeyByteOrder() const override { return TellsOrder ? Order : 0; }
  // Each true answer uses up one change: with Changes at 2, two calls return true and the third
  // false. The first comparison keeps the counter from going below zero.
  bool ReadLock() override { return Changes > 0 && Changes-- > 0; }
  int CountAdjacentRecords(bool, int) override { return 1; }
  void DoRepairLog(const std::string& line) override { Log.push_back(line); }
};

struct TTestIndex {
  TTestIndexTable Table;
  TTestIndexCursor Cursor;
  // Constructed from Table, so it has to be declared after it; it is also destroyed before it.
  TIndexFile File{Table};

  TTestIndex() {
    File.InMemory = true;
    static int files = 0;
    // The counter gives each index of the process a file name of its own, such as index_test1.IDX
    // and index_test2.IDX, so that two of them can exist together.
    File.FileName = "index_test" + std::to_string(++files) + ".IDX";
    File.CreateFile();
  }
  ~TTestIndex() {
    File.Close();
    File.DeleteFile();
  }

  // The primary index, for keys of this size. Its fields are of no concern to pages.
  void Define(int key_size, EIndexCompression compression = ecNone, bool unique = true) {
    TIndexDesc desc;
    desc.KeySize = static_cast<std::uint16_t>(key_size);
    desc.Compression = compression;
    desc.Unique = unique;
    File.SetIndexDesc(PrimaryIndex, desc);
  }

  void Reopen() {
    // Pages and header are written before closing, since Open has to find the whole tree in the
    // file.
    File.WriteDirtyPages(false);
    File.WriteHeader(true);
    File.Close();
    File.Open();
  }

  std::vector<std::uint8_t> Bytes() {
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(File.GetSize()));
    File.Read(0, bytes.data(), static_cast<int>(bytes.size()));
    return bytes;
  }
};
