/*
 * Writes the reader's place in a legacy file as a JSON text and finds it again from one. The text
 * holds the walk's two numbers, the header index, the carried values and the raw inputs that the
 * current header counts. Going back starts from a reset reader and loads headers up to the stored
 * one, since the header's totals decide which inputs are read and how large they are. A position
 * that does not fit the file leaves the reader reset.
 */
#include "formats/datafile/legacy/legacyreader.h"

#include "formats/datafile/storedposition.h"
#include "platform/texts/text.h"

#include <ranges>

namespace formats {

namespace {

constexpr char fileType[] = "TvkTest32";

QString payloadName(size_t index)
{
    return "ID" + QString::number(index);
}

} // namespace

QByteArray TTvkTest32Data::GetFilePositionData() const
{
    JsonObjectWriter position = beginPosition(fileType, HeaderData.TestName);
    position.add("RecIndex", m_walk.RecIndex());
    position.add("FPtrCorr", m_walk.FPtrCorr());
    position.add("HeaderIndex", HeaderData.HeaderIndex);
    storeCarriedValues(position);
    if (HeaderData.SMBtot != 0)
        position.addArray("SMBrawData", std::span(m_smb.raw).first(smbWordCount()));
    if (HeaderData.AUXtot != 0)
        position.addArray("AUXrawData", AllTimeData.RawAuxData | std::views::transform(&TRawAuxData::AsWord));
    if (HeaderData.CANtot != 0) {
        JsonObjectWriter payloads;
        // The names run from ID0 without a gap; restoreInputs takes the first missing one as the
        // end.
        for (size_t i = 0; i < m_can.payloads.size(); ++i)
            payloads.addArray(payloadName(i), m_can.payloads[i]);
        position.add("CANrawData", payloads);
    }
    return platform::toAnsi(position.text());
}

PositionCode TTvkTest32Data::SeekToStoredPos(QByteArrayView text)
{
    // Headers are loaded forwards only, so a reader that is already beyond the stored one has to
    // start over.
    reset();
    PositionCode result = PositionDone;
    std::optional<JsonObjectReader> position = openPosition(text, fileType, HeaderData.TestName, result);
    if (!position)
        return result;
    qint64 RecIndex = 0, FPtrCorr = 0, HeaderIndex = 0;
    position->read("RecIndex", RecIndex);
    position->read("FPtrCorr", FPtrCorr);
    position->read("HeaderIndex", HeaderIndex);

    // The header comes first: it says which inputs there are to restore.
    while (result == PositionDone && HeaderData.HeaderIndex < HeaderIndex) {
        if (LoadNextHeader() != Delivered && !readOnToNextHeader())
            result = PositionForeign;
    }
    restoreCarriedValues(*position);
    restoreInputs(*position);
    // Bounds both numbers before the walk multiplies the index by the record size. The correction
    // is never negative, as resynchronising only moves forwards.
    const auto inFile = [&](qint64 distance) { return distance >= 0 && distance <= m_input.size(); };
    if (result == PositionDone && !(inFile(RecIndex) && inFile(FPtrCorr)))
        result = PositionForeign;

    if (result == PositionDone)
        m_walk.resume(RecIndex, FPtrCorr);
    else
        reset();
    return result;
}

// A header whose link is damaged is found only at the end of the records before it.
bool TTvkTest32Data::readOnToNextHeader()
{
    // The points are dropped; what counts is that the walk, at the end of the records, may have
    // found the header by itself.
    while (m_walk.next(m_stream.DataPoint) == RecordWalk::Found::Point) {
    }
    return LoadNextHeader() == Delivered;
}

void TTvkTest32Data::restoreInputs(JsonObjectReader &position)
{
    if (HeaderData.SMBtot != 0)
        position.readArray("SMBrawData", std::span(m_smb.raw).first(smbWordCount()));
    if (HeaderData.AUXtot != 0) {
        std::vector<quint16> words(HeaderData.AUXtot);
        position.readArray<quint16>("AUXrawData", words);
        std::ranges::transform(words, AllTimeData.RawAuxData.begin(),
                               [](quint16 word) { return TRawAuxData{word}; });
    }
    if (HeaderData.CANtot != 0) {
        JsonObjectReader payloads = position.object("CANrawData");
        // Without ID0 no payloads were stored and the list keeps its size. With three IDs in the
        // profile but only ID0 and ID1 stored, the third payload stays as resize left it.
        if (payloads.has(payloadName(0)))
            m_can.payloads.resize(m_can.profile.IDlist.size());
        for (size_t i = 0; i < m_can.payloads.size() && payloads.has(payloadName(i)); ++i)
            payloads.readArray<quint8>(payloadName(i), m_can.payloads[i]);
    }
}

} // namespace formats
