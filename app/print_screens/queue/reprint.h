#pragma once

#include "print_screens/print_desk.h"

// Orders a job anew and tells the operator what came of it, also when the page has been left.
QCoro::Task<> reprintAndTell(PrintDesk desk, PrintJobRef job, int copies);

// The same for many, one after another and to the end. Those that fail are named.
QCoro::Task<> reprintAllAndTell(PrintDesk desk, std::vector<PrintJobRef> jobs, int copies);
