#pragma once

#include "db/storage/buffer_codec.h"

// What a scrambled table writes passes one of these on its way to the file, and again on its way back.

// Descriptors, records, index pages, BLOB blocks.
inline void ScrambleData(void* data, std::size_t size) { EncryptBuffer(data, size, 0x3D, 0xA6); }

// The password and the description in the header.
inline void ScrambleText(void* text, std::size_t size) { EncryptBuffer(text, size, 0x71, 0x1E); }
