#pragma once

#include <string>
#include <string_view>

// Passwords are never stored, only a salted hash of them, made by the system's library with its default method. The
// hash is plain text of up to 128 characters and says itself how it was made, so older ones still match later.
// Where letter case does not matter, the caller makes the password upper-case on both sides.
std::string HashPassword(std::string_view password);  // another one each time

// False for a hash that is empty or damaged, too. Takes the same time whatever is wrong.
bool PasswordMatches(std::string_view password, const std::string& hash);
