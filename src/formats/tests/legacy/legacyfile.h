#pragma once

#include "formats/datafile/readdatafile.h"
#include "testing/support.h"

#include <cstring>

// Legacy data files made from the format's offsets alone, so that they share no mistake with our records.
// The channel spans 1 to 6 V, charges with 10 A and discharges with 20 A; its ranges 1 to 4 have an eighth,
// a quarter, half and all of that. A tick is 10 ms.
namespace test::legacy {

inline constexpr double startDate = 45000.5;
inline constexpr char dataFilePath[] = "C:\\data\\Cell7.012";

template<typename T>
void put(QByteArray &bytes, qsizetype offset, T value)
{
    std::memcpy(bytes.data() + offset, &value, sizeof value);
}
void putText(QByteArray &bytes, qsizetype offset, QByteArrayView text);

template<typename... T>
QByteArray packed(T... values)
{
    QByteArray bytes;
    (bytes.append(reinterpret_cast<const char *>(&values), sizeof values), ...);
    return bytes;
}

quint16 voltageWord(double volts);

struct Point {
    int number = 0;
    int mode = 1;
    int step = 1; // from 1
    int cycle = 1;
    int endCode = 0;
    double seconds = 0, stepSeconds = 0;
    double volts = 3, amps = 0, ampHours = 0, wattHours = 0;
    int kind = 0;
    std::vector<quint16> aux;
    QByteArray extension;                   // see entry()
    std::function<void(QByteArray &)> edit; // the last word on the record's 264 bytes
};
QByteArray bytesOf(const Point &point);
QByteArray entry(quint16 type, const QByteArray &data);

struct Step {
    QByteArray type;
    QByteArray mode = "Current ";
    QByteArray value = "1";
    QByteArray options = "NNN";
    QByteArray firstEndValue = {};
};
QByteArray binaryProcedure(const std::vector<Step> &steps);
QByteArray xmlProcedure(const std::vector<Step> &steps);

struct CompiledEnd {
    quint8 type = 1, oper = 1;
    qint64 value = 0;
    quint8 goTo = 2, range = 0;
    quint16 loopCount = 0;
    std::array<quint16, 8> work{};
};
struct CompiledStep {
    quint16 type;
    quint16 ILim = 0xFFFF, VLim = 0xFFFF;
    quint32 PLim = 0xFFFF'FFFF, RLim = 0;
    std::vector<CompiledEnd> ends, reports;
};

struct Section {
    int systemType = 0;
    quint8 boardType = 1;
    quint16 subLevel = 0;
    quint16 externalFlags = 0;
    std::array<double, 4> ratios = {8, 4, 2, 1};
    std::vector<Step> steps = {{" Charge "}, {"  Rest  "}, {"Dischrge"}, {"  Rest  "}, {"  End   "}};
    bool withXml = false;
    std::vector<CompiledStep> compiled;
    QByteArray comment = "First try";
    QByteArray auxInputs, initialData, canProfile, firingPulse;
    quint16 smbVersion = 0;
    QByteArray smbSettings, smbHeader;
};

class FileBuilder
{
public:
    explicit FileBuilder(const Section &first = {}) { section(first); }

    FileBuilder &section(const Section &section = {});
    FileBuilder &returnTo(int header); // from a subroutine: a copy of that section, which keeps its pointers
    FileBuilder &add(const Point &point) { return append(bytesOf(point)); }
    FileBuilder &records(int first, int last);
    FileBuilder &tear(int length) { return append(bytesOf({.number = 999}).left(length)); }
    FileBuilder &append(const QByteArray &more);

    template<typename T>
    FileBuilder &patchHeader(int header, int offset, T value)
    {
        put(bytes, headers[header] + offset, value);
        return *this;
    }

    QString save() const { return putFile(dataFilePath, bytes); }

    QByteArray bytes;
    std::vector<qsizetype> headers;

private:
    void link(qsizetype header);

    qint32 m_canPointer = 0;
};

// From where the reader stands to the end of the data.
std::vector<formats::TTimeData> pointsOf(formats::TReadDataFile &file);
std::vector<formats::TTimeData> pointsOf(const FileBuilder &file);
std::vector<int> recordNumbers(formats::TReadDataFile &file);
formats::THeaderData headerOf(const formats::TReadDataFile &file);

} // namespace test::legacy
