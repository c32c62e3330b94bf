#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "testing/bench/bench.h"

#include <QProcess>

// The library TvkTest32 as a program meets it: opened by name, and nothing of it linked in.
namespace {

using test::Bench;
using test::must;

// Every number is `number`; every address is null or that of zeros. Callbacks are always null.
struct Arguments {
    int number;
    bool nullAddresses;
};

template<typename T>
T argument(Arguments wanted, std::vector<qint64> &zeros)
{
    if constexpr (!std::is_pointer_v<T>)
        return T(wanted.number);
    else if constexpr (std::is_function_v<std::remove_pointer_t<T>>)
        return nullptr;
    else
        return wanted.nullAddresses ? nullptr : static_cast<T>(static_cast<void *>(zeros.data()));
}

template<typename Value, typename... Parameters>
void call(Value (*function)(Parameters...), [[maybe_unused]] Arguments wanted)
{
    std::vector<qint64> zeros(8192); // 64 KiB: the most that CopyBuf can be asked for
    function(argument<Parameters>(wanted, zeros)...);
}

void expectEveryExportToReturn(const engine::Api &api)
{
    qunsetenv("DISPLAY"); // or the screen saver of whoever runs the tests would be switched
    // The last one returns only when the operator has answered.
    const QStringList leftOut{"LibraryAttach", "LibraryDetach", "InitializeVars", "CrashDll",
                              "MsgBoxWithBarcodeShowModal"};
    for (const Arguments wanted : {Arguments{0, false}, {1, true}, {-1, false}, {300, false}}) {
#define EXPORT(result, name, parameters)                                                                     \
    if (!leftOut.contains(#name)) {                                                                          \
        [&] { EXPECT_NO_THROW(call(api.name, wanted)) << #name << " with " << wanted.number; }();            \
    }
#include "engine/api/exports.def"
#undef EXPORT
    }
}

void initializeWithout(Bench &bench, records::SharedEntry entry)
{
    records::SharedArrayTable table = bench.table();
    table[std::size_t(entry)] = nullptr;
    const QByteArray folder = Bench::sysPath.toLatin1();
    const char *texts[] = {"Lab1", "C:\\Trevik", folder.constData()};
    EXPECT_EQ(bench.engine->InitializeVars(&texts[0], &texts[1], &texts[2], &bench.settings, &table), 0);
}

void expectOnlyTheBindingFailure(const Bench &bench)
{
    const auto events = bench.events();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(std::tuple(events[0].type, events[0].code, events[0].p1), std::tuple(0, 102, 10));
}

TEST(Exports, ReturnBeforeTheLibraryIsAttached)
{
    const platform::Library library = must(platform::Library::open("TvkTest32"));
    engine::Api api;
#define EXPORT(result, name, parameters) api.name = library.find<result parameters>(#name);
#include "engine/api/exports.def"
#undef EXPORT
    call(api.InitializeVars, {0, false});
    expectEveryExportToReturn(api);
    api.LibraryDetach();
}

TEST(Exports, ReturnBeforeInitializeVars)
{
    Bench bench;
    expectEveryExportToReturn(*bench.engine);
}

TEST(Exports, ReturnUnboundWhenTheArrayTableIsIncomplete)
{
    Bench bench;
    initializeWithout(bench, records::SharedEntry::ExtParams);
    expectOnlyTheBindingFailure(bench);

    bench.engine->LoadPosXX();
    EXPECT_FALSE(platform::fileExists(Bench::sysPath + "\\Position.dat")) << "half bound";
    expectEveryExportToReturn(*bench.engine);
}

TEST(Exports, ReturnAfterAStoreHasEndedInitializeVars)
{
    Bench bench;
    must(platform::makeFolders(Bench::sysPath + "\\Debug.ini"));
    bench.windowRequest = 3;
    bench.initialize();
    expectOnlyTheBindingFailure(bench);
    EXPECT_EQ(bench.windowRequest, 3) << "the engine's services were started";
    expectEveryExportToReturn(*bench.engine);
}

TEST(Exports, ReturnWhenGivenNullPointersAndWildNumbers)
{
    Bench bench;
    bench.initialize();
    expectEveryExportToReturn(*bench.engine);
}

TEST(Library, StartsCleanWhenAttachedAgain)
{
    for (int round = 0; round < 2; ++round) {
        Bench bench;
        int ticks = 0;
        bench.onMainTimer = [&] { ++ticks; };
        test::putFile(Bench::sysPath + "\\Archive\\old.001", "");
        test::processEventsFor(std::chrono::milliseconds(150));
        EXPECT_EQ(ticks, 0) << "the last round's timer";
        EXPECT_EQ(bench.engine->NumOfArchiveFiles(), 0) << "the last round's binding";

        bench.initialize();
        bench.engine->MainTimerEnabled(-1);
        EXPECT_EQ(bench.engine->NumOfArchiveFiles(), 1);
        EXPECT_TRUE(test::eventually([&] { return ticks > 0; }));
        EXPECT_EQ(bench.countEvents(0, 102), 0);
    }
}

TEST(Library, ExportsTheTableAndNothingElse)
{
    const QStringList table{
#define EXPORT(result, name, parameters) #name,
#include "engine/api/exports.def"
#undef EXPORT
    };
    QProcess nm;
    nm.start("nm", {"-D", "--defined-only", "-j", platform::programFolder() + "/libTvkTest32.so"});
    ASSERT_TRUE(nm.waitForFinished(-1));
    const QStringList exported = QString(nm.readAllStandardOutput()).split(u'\n', Qt::SkipEmptyParts);
    EXPECT_THAT(exported, testing::UnorderedElementsAreArray(table));
}

} // namespace
