#pragma once

#include "photos/photo_number_allocator.h"

// The numbers that photos have by their batch records and file names. Each root holds folders of events. Reads every
// name: only for the rare start without a usable file of numbers.
NumberSequences numbersOnDisk(const QStringList &roots);
