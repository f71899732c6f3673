#pragma once

#include <functional>
#include <string>

#include "platform/core/stream.h"

// WriteFile (files.h) for more bytes than should be in memory at once: `write` fills a new file, which then takes the
// place of the old one. When it raises, the old one stays. It is not called when the file cannot be written.
void WriteFileInPieces(const std::string& name, const std::function<void(TStream&)>& write);
