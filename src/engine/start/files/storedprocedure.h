#pragma once

#include "platform/result.h"
#include "records/compiled.h"
#include "records/status.h"

#include <QByteArray>

namespace engine::start {

// What the current section of a channel's data file holds for its board.
struct StoredProcedure {
    QByteArray stepTable; // with the empty records before step 1
    QByteArray endArea;
    records::chInfoType lastStatus{}; // of the last record that is no extension chunk

    QByteArrayView steps() const;
};

Result<StoredProcedure> readStoredProcedure(int channel);

// Makes it the channel's procedure in the engine's store.
void storeCompiledProcedure(int channel, const StoredProcedure &procedure);

bool IsEmptyStepSlot(const records::dlAlgParam &step);

} // namespace engine::start
