#pragma once

#include "printing/print_history_store.h"

// Earlier releases kept some prints as they went to the printer: colours, strips and layout are in them. Made anew they
// would look different. Empty unless the record's name is one of the history's own.
QString keptDocument(const PrintHistoryStore &store, const PrintJob &job);

// Throws unless the record has none, or it is still the one that was printed. Blocks.
void checkKeptDocument(const QString &document, const PrintJob &job);
