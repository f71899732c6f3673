#include "app/main_form.h"

#include "platform/core/published.h"

PUBLISHED(TMainForm) {}
