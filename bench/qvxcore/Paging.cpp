#include "bench/Bench.h"
#include "qvxcore/Proxy.h"

#include <cstring>
#include <memory>
#include <sqlite3.h>
#include <utility>
#include <vector>

using namespace QVXCore;

namespace {

constexpr int objects = 1'000'000;
constexpr int batch = 3686; // the number of objects that the memory manager pages out at once

// As large as a property.
struct Content {
    std::uint64_t words[6];
};

struct Archive {
    static std::uint32_t save(QVXOutputAdapter& store, const Content& content, std::uint32_t key)
    {
        const auto* const bytes = reinterpret_cast<const std::byte*>(&content);
        return store.save({bytes, bytes + sizeof content}, key);
    }
    static void load(QVXInputAdapter& store, std::uint32_t key, Content& content)
    {
        std::vector<std::byte> bytes;
        store.load(key, bytes);
        std::memcpy(&content, bytes.data(), sizeof content);
    }
};

std::uint64_t proxies()
{
    std::vector<QVXProxy<Content, Archive>> all(objects);
    for (int i = 0; i < objects; ++i)
        all[i]->words[i % 6] = i;
    std::uint64_t sum = 0;
    for (int i = 0; i < objects; ++i)
        sum = 3 * sum + std::as_const(all[i])->words[i % 6];
    return sum;
}

std::uint64_t sqlite()
{
    sqlite3* database;
    sqlite3_open_v2("", &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
    const auto run = [&](const char* sql) { sqlite3_exec(database, sql, nullptr, nullptr, nullptr); };
    const auto prepare = [&](const char* sql) {
        sqlite3_stmt* statement;
        sqlite3_prepare_v2(database, sql, -1, &statement, nullptr);
        return std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)>(statement, sqlite3_finalize);
    };
    run("create table pages(key integer primary key, bytes blob)");
    std::uint64_t sum = 0;
    {
        const auto insert = prepare("insert into pages values(?, ?)"),
                   select = prepare("select bytes from pages where key = ?");
        run("begin");
        for (int i = 0; i < objects; ++i) {
            Content content{};
            content.words[i % 6] = i;
            sqlite3_bind_int(insert.get(), 1, i);
            sqlite3_bind_blob(insert.get(), 2, &content, sizeof content, SQLITE_STATIC);
            sqlite3_step(insert.get());
            sqlite3_reset(insert.get());
            if (i % batch == 0) run("commit; begin");
        }
        for (int i = 0; i < objects; ++i) {
            Content content{};
            sqlite3_bind_int(select.get(), 1, i);
            if (sqlite3_step(select.get()) == SQLITE_ROW)
                std::memcpy(&content, sqlite3_column_blob(select.get(), 0), sizeof content);
            sqlite3_reset(select.get());
            sum = 3 * sum + content.words[i % 6];
        }
        run("commit");
    }
    sqlite3_close(database);
    return sum;
}

const bench::Row row("page out a million objects and load them again", "SQLite", 1.1, [] {
    return bench::Pair{proxies, sqlite};
});

}
