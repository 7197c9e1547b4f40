/*
 * Checks how films that share a host wait for each other. Whoever is asked to wait gives a
 * callback to await_end, and is called with a new place when another place ends or when the
 * patience has run out. The made-up server counts connections and requests, so a film woken for
 * nothing shows up as one request too many.
 */
#include "engine/item/sites_in_use.h"
#include "tests/core/wait_for.h"

#include <QMap>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// A server that allows a visitor so many connections, and films that are asked of it at once.
class Server {
public:
    Server(int allowed, int films, std::chrono::milliseconds patience)
        : free_connections(allowed), sites(patience)
    {
        for (int film = 0; film < films; ++film)
            fetch(film, sites.use(u"host"_s));
    }

    void fetch(int film, const SitesInUse::Place &place)
    {
        ++requests;
        if (free_connections > 0) {
            --free_connections;
            served[film] = place;
            place->was_served = true;
            return;
        }
        // Set before waiting, as a refused place mustn't count like a served one. It ends soon
        // after this call, and that end must not wake the others while a served film is left.
        place->was_served = false;
        // Returning false declines the place, which then goes to the next in line without a
        // request.
        sites.await_end(u"host"_s, [this, film](const SitesInUse::Place &next) {
            const bool is_wanted = film != stopped;
            if (is_wanted)
                fetch(film, next);
            return is_wanted;
        });
    }

    void finish(int film)
    {
        // Comes before the end of the place, because the film woken by it asks at once and would
        // be refused again.
        ++free_connections;
        const SitesInUse::Place place = served.take(film); // whose end changes the map
    }

    QMap<int, SitesInUse::Place> served;
    int free_connections;
    int requests = 0;
    int stopped = -1;
    SitesInUse sites; // goes first, and wakes nobody then
};

TEST(SitesInUse, EachEndLetsOneIn)
{
    // With an hour of patience only the ends of places can wake anybody.
    Server server(2, 6, 1h);
    EXPECT_EQ(server.served.keys(), (QList<int>{0, 1}));
    EXPECT_TRUE(server.sites.has_others(u"host"_s, server.served[0]));
    server.stopped = 2;
    server.finish(1);
    EXPECT_EQ(server.served.keys(), (QList<int>{0, 3})) << "who was stopped passes it on";
    for (const int film : {0, 3, 4})
        server.finish(film);
    EXPECT_EQ(server.served.keys(), QList<int>{5});
    EXPECT_FALSE(server.sites.has_others(u"host"_s, server.served[5]));
    // Six films ask at first and two are served. Film 2 declines, so 3, 4 and 5 ask once more
    // each; the end of film 4 finds nobody waiting.
    EXPECT_EQ(server.requests, 6 + 3) << "nobody was woken in vain";
}

TEST(SitesInUse, NobodyWaitsForOneThatHasGoneWithoutBeingServed)
{
    SitesInUse sites(1h);
    QList<SitesInUse::Place> woken;
    const auto take = [&](const SitesInUse::Place &place) {
        woken += place;
        return true;
    };
    SitesInUse::Place refused = sites.use(u"host"_s);
    refused->was_served = false;
    for (int waiting = 0; waiting < 3; ++waiting)
        sites.await_end(u"host"_s, take);
    EXPECT_EQ(woken.size(), 0);
    // It was never served, but its end must still wake one, or all three would wait out the hour.
    refused.reset();
    EXPECT_EQ(woken.size(), 1) << "one at a time";
    EXPECT_FALSE(sites.has_others(u"host"_s, woken[0]));
    EXPECT_TRUE(sites.has_others(u"host"_s, sites.use(u"elsewhere"_s)));
    woken[0].reset();
    woken[1].reset();
    EXPECT_EQ(woken.size(), 3);
    woken[2].reset();
    sites.await_end(u"host"_s, take);
    EXPECT_EQ(woken.size(), 4) << "there is nobody to wait for";
}

TEST(SitesInUse, OneAtATimeTriesWithoutAnEnd)
{
    // Film 0 never ends, so the further requests can only come from the patience running out.
    Server server(1, 4, 50ms);
    EXPECT_EQ(server.requests, 4);
    ASSERT_TRUE(wait_for([&] { return server.requests >= 6; }));
    server.free_connections = 1; // the server has changed its mind
    EXPECT_TRUE(wait_for([&] { return server.served.size() == 2; }));
}

} // namespace
