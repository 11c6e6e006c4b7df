/*
 * Announces a _ptp._tcp service by multicast DNS from a thread of its own, with Avahi's server
 * running inside the process. The constructor only makes the poll object and starts the thread,
 * which builds the server, runs its loop and frees both at the end. The service itself is added by
 * the callback once the server runs.
 */
#include "platform/fake_wifi_cameras/mdns_announcer.h"

#include <avahi-common/error.h>
#include <avahi-common/malloc.h>
#include <avahi-common/simple-watch.h>
#include <avahi-core/core.h>
#include <avahi-core/log.h>
#include <avahi-core/publish.h>
#include <cstdio>

namespace {

struct Service {
    std::string name;
    int port;
};

void changed(AvahiServer *server, AvahiServerState state, void *data) {
    if (state != AVAHI_SERVER_RUNNING) return;
    const auto &service = *static_cast<Service *>(data);
    AvahiSEntryGroup *group = avahi_s_entry_group_new(server, nullptr, nullptr);
    avahi_server_add_service(server, group, AVAHI_IF_UNSPEC, AVAHI_PROTO_INET, AvahiPublishFlags(0),
                             service.name.c_str(), "_ptp._tcp", nullptr, nullptr, uint16_t(service.port), nullptr);
    avahi_s_entry_group_commit(group);
}

} // namespace

MdnsAnnouncer::MdnsAnnouncer(const std::string &name, int port) : poll_(avahi_simple_poll_new()) {
    // The lambda keeps its own copy of the service, since the server holds a pointer to it until
    // the loop ends.
    thread_ = std::thread([poll = poll_, service = Service{name, port}]() mutable {
        avahi_set_log_function([](AvahiLogLevel, const char *) {});
        AvahiServerConfig config;
        avahi_server_config_init(&config);
        config.allow_interfaces = avahi_string_list_new("lo", nullptr);
        // Named after the port, such as "camera-15740", so that announcers at different ports
        // don't claim the same host name. Avahi's own strdup, because avahi_server_config_free
        // releases it.
        config.host_name = avahi_strdup(("camera-" + std::to_string(service.port)).c_str());
        config.use_ipv6 = 0;
        config.publish_addresses = 0; // else two such programs dispute whose 127.0.0.1 is
        config.publish_hinfo = 0;
        int error = 0;
        AvahiServer *server = avahi_server_new(avahi_simple_poll_get(poll), &config, changed, &service, &error);
        avahi_server_config_free(&config);
        if (!server) std::fprintf(stderr, "fake_wifi_cameras: no multicast DNS: %s\n", avahi_strerror(error));
        // Runs even without a server, so the poll object stays valid until the destructor ends the
        // loop.
        avahi_simple_poll_loop(poll);
        if (server) avahi_server_free(server);
        avahi_simple_poll_free(poll);
    });
}

MdnsAnnouncer::~MdnsAnnouncer() {
    avahi_simple_poll_quit(poll_);
    avahi_simple_poll_wakeup(poll_);
    // The thread frees the poll object, so nothing is freed here.
    thread_.join();
}
