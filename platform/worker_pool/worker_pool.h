#pragma once

#include <memory>
#include <type_traits>

// A view of a callable taking (begin, end). It copies nothing: the callable must outlive the call it is given to.
class RowFunction {
public:
    template <class Function>
    requires(!std::is_same_v<std::remove_cvref_t<Function>, RowFunction>)
        RowFunction(Function &&function) // implicit, so that callers just write a lambda
        : target_(const_cast<void *>(static_cast<const void *>(std::addressof(function)))),
          call_([](void *target, int begin, int end) {
              (*static_cast<std::remove_reference_t<Function> *>(target))(begin, end);
          }) {}
    void operator()(int begin, int end) const { call_(target_, begin, end); }

private:
    void *target_;
    void (*call_)(void *, int, int);
};

// Runs `rows` over [begin, end) on the calling thread and the process's one pool, and returns when all of it has run.
// Under 48 rows it is one call on the calling thread; otherwise pieces of at least 16 rows go out in rising order.
// Callers take turns; a call from inside a row function runs on its own thread. An exception ends only its piece,
// and is thrown again here once the range is finished.
void parallel_rows(int begin, int end, RowFunction rows);

// The same for a few heavy pieces of work: every index in [0, count) is a piece of its own, called as (index, index+1).
void parallel_parts(int count, RowFunction part);

// How many threads share one range, the caller included: 1 to 8, and 1 inside a row function.
int parallel_width();
