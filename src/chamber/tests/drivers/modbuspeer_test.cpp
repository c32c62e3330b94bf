/*
 * Lets the Modbus drivers talk to servers built on libmodbus, over TCP and on a simulated serial
 * line. A test puts a reading into the server's registers, expects the bench to read it as 23.5
 * °C, then orders a set point and looks for it in the registers. So addresses, scaling and word
 * order are checked without our own simulator. The TCP server runs on a thread of its own and
 * shares its registers with the test under a mutex.
 */
#include "chamber/tests/bench/bench.h"

#include <modbus.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace test;

// Our simulated chambers could share a mistake with our drivers; this server is somebody else's.
namespace {

// Takes one connection at a time: the thread accepts a caller, serves it until it leaves and then
// accepts the next. A second caller has to wait that long, which makes it fit to play a gateway
// with a single connection.
class RegisterServer
{
public:
    RegisterServer(quint32 address, quint16 port) : m_endpoint{address, port}
    {
        // Enough for the highest register that the tests use, 16594.
        constexpr int registers = 20000;
        m_context = modbus_new_tcp(platform::addressText(address).toLatin1().constData(), port);
        m_mapping = modbus_mapping_new(0, 0, registers, 0);
        // A wait for a request ends after 100 ms, so that serve gets to look at its stop token.
        modbus_set_indication_timeout(m_context, 0, 100'000);
        int listener = modbus_tcp_listen(m_context, 1);
        if (listener < 0)
            throw std::runtime_error(modbus_strerror(errno));
        m_thread = std::jthread([this, listener](const std::stop_token &stop) mutable {
            while (!stop.stop_requested()) {
                if (modbus_tcp_accept(m_context, &listener) >= 0)
                    serve(stop);
                // Ends the connection with this caller. The listener stays open for the next one.
                modbus_close(m_context);
            }
            // The context knows just the socket of its last connection. The listener is put back
            // into it to be closed as well, which frees the port for the next server of a loop.
            modbus_set_socket(m_context, listener);
            modbus_close(m_context);
        });
    }
    ~RegisterServer()
    {
        // The stop comes before the connection: the caller wakes the thread from its wait in
        // accept, and by then it must find the stop requested. Without a caller it could wait
        // there for good and join would not return.
        m_thread.request_stop();
        if (auto caller = platform::Socket::open(platform::Socket::Kind::Tcp))
            std::ignore = caller->connect(m_endpoint, std::chrono::seconds(1)); // ends its wait for one
        m_thread.join();
        // After the join, since the thread uses the mapping and the context until it ends.
        modbus_mapping_free(m_mapping);
        modbus_free(m_context);
    }
    Q_DISABLE_COPY_MOVE(RegisterServer)

    void put(int address, const std::vector<quint16> &values)
    {
        const std::scoped_lock lock(m_mutex);
        std::ranges::copy(values, m_mapping->tab_registers + address);
    }
    // Copied under the lock, as a request may be writing the same registers on the server's
    // thread.
    std::vector<quint16> registersAt(int address, size_t count)
    {
        const std::scoped_lock lock(m_mutex);
        return {m_mapping->tab_registers + address, m_mapping->tab_registers + address + count};
    }

    // Atomic, because the test sets it while the thread is already running.
    std::atomic_bool closesAfterEachReply = false;

private:
    // Answers requests until the caller leaves, a stop is requested or, if told so, after the
    // first reply.
    void serve(const std::stop_token &stop)
    {
        std::array<quint8, MODBUS_TCP_MAX_ADU_LENGTH> request;
        while (!stop.stop_requested()) {
            const int size = modbus_receive(m_context, request.data());
            // A timeout means that no request came within the 100 ms. Any other error ends this
            // connection.
            if (size < 0 && errno != ETIMEDOUT)
                return;
            if (size <= 0)
                continue;
            // Held over the whole reply, since modbus_reply also carries out the writes in the
            // mapping.
            const std::scoped_lock lock(m_mutex);
            modbus_reply(m_context, request.data(), size, m_mapping);
            if (closesAfterEachReply)
                return;
        }
    }

    platform::Endpoint m_endpoint;
    modbus_t *m_context = nullptr;
    modbus_mapping_t *m_mapping = nullptr;
    std::mutex m_mutex;
    std::jthread m_thread;
};

// The same on a serial line.
class LineServer final : public simulator::ChamberUnit
{
public:
    // The library gets one end of a socket pair in place of a serial port, and answer works the
    // other end. The context is never connected, so the device name and the line settings open
    // nothing.
    explicit LineServer(int unit)
    {
        constexpr int coils = 9000, registers = 9000;
        if (socketpair(AF_UNIX, SOCK_STREAM, 0, m_ends.data()) != 0)
            throw std::runtime_error(modbus_strerror(errno));
        m_context = modbus_new_rtu("/dev/null", 9600, 'N', 8, 1); // its bytes go through the pair
        m_mapping = modbus_mapping_new(coils, 0, registers, 0);
        modbus_set_slave(m_context, unit);
        modbus_set_socket(m_context, m_ends[0]);
    }
    ~LineServer() override
    {
        modbus_mapping_free(m_mapping);
        modbus_free(m_context);
        // Both ends belong to this class, and modbus_free leaves the socket that it was given
        // open.
        std::ranges::for_each(m_ends, close);
    }
    Q_DISABLE_COPY_MOVE(LineServer)

    QByteArray answer(QByteArrayView bytes) override
    {
        std::array<quint8, MODBUS_RTU_MAX_ADU_LENGTH> frame;
        // Written before the library receives, so the request already waits at its end when
        // modbus_receive looks for it.
        std::ignore = write(m_ends[1], bytes.data(), size_t(bytes.size()));
        const int size = modbus_receive(m_context, frame.data());
        // For a request to another unit the library returns 0. The answer is then empty, which is
        // silence, as on a real line.
        if (size <= 0 || modbus_reply(m_context, frame.data(), size, m_mapping) <= 0)
            return {};
        // The reply is in the pair once modbus_reply has returned, so there is nothing to wait
        // for. An error gives -1 and becomes an empty answer.
        const ssize_t reply = recv(m_ends[1], frame.data(), frame.size(), MSG_DONTWAIT);
        return {reinterpret_cast<const char *>(frame.data()), std::max<ssize_t>(reply, 0)};
    }
    quint16 *registerAt(int address) { return m_mapping->tab_registers + address; }

private:
    std::array<int, 2> m_ends{};
    modbus_t *m_context = nullptr;
    modbus_mapping_t *m_mapping = nullptr;
};

} // namespace

// Chamber 2 is the one that is asked, so a driver has to work out the unit from the number. Type
// 39 counts units from 0 and finds chamber 2 at unit 1.
TEST(ModbusRtuTypes, SpeakWithAServerThatKeepsTheStandard)
{
    struct Case {
        int type;
        int unit;
        int readAt;
        std::vector<quint16> reading; // 23.5 °C
        int setAt;
        std::vector<quint16> setPoint; // 40 °C
    };
    // 23.5 °C is 235 in tenths, 2350 in hundredths or the float 41BC0000, here with its low word
    // first. Type 39 reads hundredths but writes tenths: 2350 comes in and 400 goes out for 40 °C.
    for (const Case &each :
         {Case{29, 2, 61, {235}, 60, {400}}, Case{37, 2, 35, {235}, 36, {400}},
          Case{39, 1, 0, {2350}, 38, {400}}, Case{56, 2, 360, {0, 0x41BC}, 2160, {0, 0x4220}},
          Case{59, 2, 7991, {235}, 8100, {400}}}) {
        SCOPED_TRACE(each.type);
        const auto line = must(simulator::SerialChamber<LineServer>::start(1, each.unit));
        line->with(
            [&](LineServer &server) { std::ranges::copy(each.reading, server.registerAt(each.readAt)); });
        ChamberBench bench({.type = each.type, .settings = "[General_Settings]\nMaxChambers=2\n"});
        EXPECT_EQ(bench.read(2).value().celsius, 23.5f);
        bench.set(2, 40);
        EXPECT_TRUE(bench.eventuallyTells("Chamber 2 is set to 40.0 °C"));
        // The registers are looked at as well, since the line told proves just what the driver
        // believes.
        line->with([&](LineServer &server) {
            EXPECT_TRUE(std::ranges::equal(each.setPoint,
                                           std::span(server.registerAt(each.setAt), each.setPoint.size())));
        });
    }
}

// The sections of this type count from 0, so Chamber_000 describes chamber 1, which is unit 1 at
// port 4. Temperatures are hundredths in both directions.
TEST(Type64, SpeaksWithAServerThatKeepsTheStandard)
{
    const auto port = must(simulator::SerialChamber<LineServer>::start(4, 1));
    port->with([](LineServer &server) {
        for (const int isOn : {10, 11, 113})
            *server.registerAt(isOn) = 1;
        *server.registerAt(12) = 2350;
    });
    ChamberBench bench(
        {.type = 64, .settings = "[General_Settings]\nMaxChambers=1\n[Chamber_000]\nActive=1\nPort=4\n"});
    EXPECT_EQ(bench.read(1).value().celsius, 23.5f);
    bench.set(1, -40);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 1 is set to -40.0 °C"));
    port->with([](LineServer &server) {
        // A negative set point travels as two's complement: -40 °C is -4000, which the register
        // holds as 61536.
        EXPECT_EQ(*server.registerAt(100), quint16(-4000));
        EXPECT_EQ(*server.registerAt(114), 1);
    });
}

TEST(ModbusTcpTypes, SpeakWithAServerThatKeepsTheStandard)
{
    struct Case {
        int type;
        quint16 port;
        int readAt;
        std::vector<quint16> reading; // 23.5 °C
        int setAt;
        std::vector<quint16> setPoint; // 40 °C
    };
    // The same float 23.5 in both word orders, as the types differ in which half comes first.
    const std::vector<quint16> lowFirst{0, 0x41BC}, highFirst{0x41BC, 0};
    // Where no float is used, the value is in tenths, as 235 and 400, or in hundredths, as 2350
    // and 4000 of type 53. Type 55 fills two registers with its set point, the 400 in the first.
    for (const Case &each :
         {Case{31, 502, 361, lowFirst, 2160, {0, 0x4220}}, Case{32, 502, 361, highFirst, 2640, {0, 0x4220}},
          Case{40, 3000, 0, {235}, 43, {400}}, Case{51, 502, 2820, lowFirst, 2782, {0, 0x4220}},
          Case{53, 502, 5, {2350}, 0, {4000}}, Case{55, 502, 100, {235}, 300, {400, 0}},
          Case{65, 502, 528, highFirst, 738, {0x4220, 0}}}) {
        SCOPED_TRACE(each.type);
        RegisterServer server(ChamberBench::addressOf(1), each.port);
        server.put(each.readAt, each.reading);
        server.put(16594, {'>'}); // type 51 stands still
        // Type 53 reads where it writes, unless it is told otherwise.
        ChamberBench bench(
            {.type = each.type, .settings = each.type == 53 ? "[Chamber_001]\nReadTempAddr=5\n" : ""});
        EXPECT_EQ(bench.read(1).value().celsius, 23.5f);
        bench.set(1, 40);
        // Waits for the registers themselves, which the server's thread fills some time after the
        // order.
        EXPECT_TRUE(eventually(
            [&] { return server.registersAt(each.setAt, each.setPoint.size()) == each.setPoint; }));
        EXPECT_TRUE(bench.eventuallyTells("Chamber 1 is set to 40.0 °C"));
    }
}

// All three chambers have the address of the first. Since the server serves one caller until it
// leaves, a connection for each chamber would leave the others without replies.
TEST(ModbusTcpTypes, ChambersBehindOneGatewayShareTheOnlyConnectionThatItTakes)
{
    for (const int type : {31, 40, 65}) {
        SCOPED_TRACE(type);
        const quint16 port = type == 40 ? 3000 : 502;
        const RegisterServer gateway(ChamberBench::addressOf(1), port);
        ChamberBench bench(
            {.type = type,
             .settings = "[General_Settings]\nMaxChambers=3\n[Chamber_002]\nIP_Address=192.168.127.101\n"
                         "[Chamber_003]\nIP_Address=192.168.127.101\n"});
        EXPECT_TRUE(eventually([&] { // a busy machine may miss the 100 ms that type 40 waits for a reply
            // Failures are counted afresh for each attempt. An earlier one does no harm as long as
            // three rounds over all chambers add none.
            const qsizetype failures = bench.lines().filter("fail").size();
            for (int turn = 0; turn < 3; ++turn) {
                for (const int chamber : {1, 2, 3})
                    EXPECT_TRUE(bench.read(chamber));
                processEventsFor(std::chrono::milliseconds(300));
            }
            return bench.lines().filter("fail").size() == failures;
        })) << bench.lines().join('\n').toStdString();
    }
}

TEST(ModbusTcpTypes, GiveTheirSetPointsAlsoToAChamberThatClosesTheConnectionAfterEachReply)
{
    for (const int type : {31, 51, 65}) {
        SCOPED_TRACE(type);
        RegisterServer server(ChamberBench::addressOf(1), 502);
        // Set before the bench exists, so the very first reply already ends its connection and the
        // driver has to connect again for each request that follows.
        server.closesAfterEachReply = true;
        server.put(16594, {'>'});
        ChamberBench bench({.type = type, .haste = 10});
        bench.set(1, 40);
        EXPECT_TRUE(bench.eventuallyTells("Chamber 1 is set to 40.0 °C"));
        EXPECT_TRUE(bench.read(1));
    }
}
