#pragma once

#include "engine/exec/userlibs/trevik_userlib.h"
#include "platform/processes/plugin.h"

namespace engine::exec {

// The three revisions of one event's entry, as far as the library has them.
template<typename Plain, typename RevA, typename RevB>
struct Revisions {
    Plain *plain = nullptr;
    RevA *revA = nullptr;
    RevB *revB = nullptr;

    bool exists() const { return plain || revA || revB; }

    void resolve(const platform::Plugin &module, const QByteArray &name)
    {
        plain = module.find<Plain>(name.constData());
        revA = module.find<RevA>(QByteArray(name + "RevA").constData());
        revB = module.find<RevB>(QByteArray(name + "RevB").constData());
    }
};

// A channel's step library, loaded.
struct TUserDllEntry {
    platform::Plugin module;
    QString source, copy; // its file in the store, and the one that was loaded
    Revisions<TTestEntry, TTestEntryRevA, TTestEntryRevB> OnLoad;
    Revisions<TStepStartEntry, TStepStartEntryRevA, TStepEntryRevB> OnStepStart;
    Revisions<TSetpointEntry, TSetpointEntryRevA, TSetpointEntryRevB> GetSetpoint;
    Revisions<TTestEntry, TTestEntryRevA, TStepEntryRevB> OnSuspend, OnResume;
    Revisions<TStepEndEntry, TStepEndEntryRevA, TStepEntryRevB> OnStepEnd;
    Revisions<TUnloadEntry, TUnloadEntryRevA, TTestEntryRevB> OnUnLoad;
    bool DumpData = false;
    bool wasLeftAtLoad = false;
};

// The name that the procedure gives, where there is no such library; else empty.
QString missingLibrary(int channel);

// The library that the channel's procedure names, or else the one assigned to the channel. Without one, the
// load result for the test start; what went wrong is logged.
tl::expected<std::shared_ptr<TUserDllEntry>, qint32> loadStepLibrary(int channel);

// Whether there is another version of it in the store now.
bool hasBeenReplaced(const TUserDllEntry &library);

// The event names the channel's present step.
void reportLibraryEvent(int channel, int code, const QString &detail = {});

} // namespace engine::exec
