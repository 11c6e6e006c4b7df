/*
 * Posts work with various delays to one queue and compares the order in which it ran, after the
 * destructor has joined the thread.
 */
#include "platform/serial_queue/serial_queue.h"

#include <gtest/gtest.h>
#include <stdexcept>
#include <vector>

using namespace std::chrono_literals;

TEST(SerialQueue, RunsInOrderAndAnswers) {
    std::vector<int> order;
    {
        SerialQueue queue;
        queue.postAfter(1h, [&] { order.push_back(9); }); // dropped at the end
        queue.postAfter(5ms, [&] { order.push_back(3); });
        queue.post([&] { order.push_back(1); });
        queue.post([&] { order.push_back(2); });
        // The inner run() is on the queue's own thread already; waiting there for posted work
        // would never end.
        EXPECT_EQ(queue.run([&] { return queue.run([&] { return order.size(); }); }), 2u);
        EXPECT_THROW(queue.run([] { throw std::runtime_error("no paper"); }), std::runtime_error);
        std::promise<void> later;
        // Due after the 5 ms entry, so 3 is in the list before 4 is posted.
        queue.postAfter(6ms, [&] { later.set_value(); });
        later.get_future().wait();
        queue.post([&] { order.push_back(4); });
    }
    EXPECT_EQ(order, (std::vector{1, 2, 3, 4}));
}
