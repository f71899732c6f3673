/*
 * Registers an empty property table for TfcBitmap, which publishes nothing beyond its base.
 */
#include "controls/graphic/effect_bitmap.h"

#include "platform/core/published.h"

PUBLISHED(TfcBitmap) {}
