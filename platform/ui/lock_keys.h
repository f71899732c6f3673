#pragma once

// The keys that stay switched on, as the desktop told it with the last key: both are off until there has been one.
bool CapsLockOn();
bool NumLockOn();
