#pragma once

#include <random>
#include <string>
#include <vector>

#include "platform/graphics/rich_text.h"

constexpr char RtfSampleFolder[] = "platform/graphics/samples/rtf/";
std::vector<std::string> RtfSamples();  // the bytes of each

// Cut, overwritten, and with pieces of RTF thrown in.
std::string DamagedRtf(std::string rtf, std::mt19937& random);

// Reads, writes, reads again, lays out and draws. Answers what went wrong; empty: nothing.
std::string TryRtf(const std::string& rtf, std::mt19937& random);

// A journal entry with some formats in every paragraph; a page has about 3000 characters.
TRichText LongEntry(int pages);
