/*
 * Publishes the data source and field name of TCellEdit.
 */
#include "controls/grid/grid_testing.h"

PUBLISHED(TCellEdit) {
  PROPERTY(DataSource);
  PROPERTY(DataField, "");
}
