#pragma once

#include "formats/datafile/headerdata.h"
#include "formats/datafile/readdatafile.h"
#include "platform/bytes.h"
#include "platform/files/file.h"
#include "testing/support.h"

// What the tests of NG and indexed files share.
namespace test {

// Bytes that are filled in by offset.
struct Image : QByteArray {
    explicit Image(qsizetype size = 0) : QByteArray(size, '\0') {}

    Image &text(qsizetype offset, QByteArrayView bytes)
    {
        replace(offset, bytes.size(), bytes);
        return *this;
    }
    template<typename T>
    Image &put(qsizetype offset, std::type_identity_t<T> value)
    {
        return text(offset, platform::bytesOf(value));
    }
    qsizetype add(QByteArrayView bytes) // returns where they start
    {
        append(bytes);
        return size() - bytes.size();
    }
};

template<typename T>
QByteArray packed(std::initializer_list<T> values)
{
    return {reinterpret_cast<const char *>(values.begin()), qsizetype(values.size() * sizeof(T))};
}

struct SmbSample {
    const char *name;
    quint8 command, length;
    quint16 offset, format;
};

inline Image olderSmbSettings(const std::vector<SmbSample> &fields)
{
    Image settings(8648);
    settings.put<quint8>(2, quint8(fields.size()));
    for (qsizetype at = 8; const SmbSample &field : fields) {
        settings.put<quint8>(at, field.command).put<quint8>(at + 1, field.length).text(at + 47, field.name);
        settings.put<quint16>(at + 43, field.offset).put<quint16>(at + 72, field.format);
        at += 135;
    }
    return settings;
}

// A data file on disk, open for reading.
struct OpenFile : formats::TReadDataFile {
    static constexpr char path[] = "C:\\Data\\Cell A.017";

    explicit OpenFile(QByteArrayView content) : TReadDataFile(putFile(path, content)) {}
    OpenFile() : TReadDataFile(path) {} // as it was last written

    static void growTo(QByteArrayView content)
    {
        must(must(platform::File::open(path, platform::File::Mode::Update)).writeAt(0, content));
    }

    formats::THeaderData header() const
    {
        formats::THeaderData data;
        GetHeaderData(data);
        return data;
    }
    formats::TAllTimeData next()
    {
        formats::TTimeData point;
        formats::TAllTimeData all;
        EXPECT_EQ(LoadNextTimeData(point, all), formats::Delivered);
        return all;
    }
    std::vector<int> recordNumbers()
    {
        std::vector<int> numbers;
        for (formats::TTimeData point; LoadNextTimeData(point) == formats::Delivered;)
            numbers.push_back(int(point.RecNum));
        return numbers;
    }
    std::vector<formats::THalfCycleData> halfCycles()
    {
        std::vector<formats::THalfCycleData> all;
        for (formats::THalfCycleData one; LoadNextHalfCycleData(one) == formats::Delivered;)
            all.push_back(one);
        return all;
    }
    std::vector<formats::TImpedData> spectra()
    {
        std::vector<formats::TImpedData> all;
        for (formats::TImpedData one; LoadNextImpData(one) == formats::Delivered;)
            all.push_back(one);
        return all;
    }
    float aux(int input)
    {
        float value = -1;
        EXPECT_EQ(GetAuxData(input, value), formats::Delivered);
        return value;
    }
    // Name, word, number and text.
    QString smb(int field)
    {
        QString name, text;
        quint16 word = 77;
        float number = 77;
        GetSMBUnits(field, name);
        GetSMBData(field, word, number, text);
        return QString("%1|%2|%3|%4").arg(name).arg(word).arg(number).arg(text);
    }
};

// Asks for all that a file can give; no walk may deliver more than the file has bytes.
inline void readEverything(const QByteArray &content)
{
    OpenFile file(content);
    const auto askAround = [&] {
        const formats::THeaderData header = file.header();
        QString text;
        float value = 0;
        formats::StepParamStr step;
        for (const int i : {0, 1, 50, header.AUXtot - 1, header.SMBtot - 1, header.CANtot - 1}) {
            file.GetAuxUnits(i, text);
            file.GetAuxData(i, value);
            file.GetCANFieldName(i, text);
            file.GetCANdata(i, value);
            file.GetFWTestStepStr(i, step);
            file.smb(i);
        }
    };
    qsizetype budget = content.size();
    qint32 halfCycle = 0;
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;) {
        ASSERT_GT(budget--, 0);
        file.LoadCycleNum(halfCycle);
        file.GetModeString(file.FileType(), point.Mode, point.EndCode, point.StepNum);
        askAround();
    }
    for (file.ResetFile(); file.LoadNextHeader() == formats::Delivered; askAround())
        ASSERT_GT(budget--, 0);
    file.ResetFile();
    EXPECT_LE(std::ssize(file.halfCycles()), budget);
    file.ResetFile();
    EXPECT_LE(std::ssize(file.spectra()), budget);
}

} // namespace test
