#pragma once

#include "engine/api/exports.h"
#include "platform/result.h"

#include <functional>

// The front end's one way to the engine: dll::ChStopDLL(channel, -1, 0). Each export is bound by its name at
// its first call.
namespace frontend::dll {

// Opens the library TvkTest32 and attaches it. Until then, and after detach(), a call throws.
Result<void> attach();
void detach();

// Null when the library has no such export.
void *addressOf(const char *name);
[[noreturn]] void throwMissing(const char *name);

extern bool attached;

template<typename Signature>
class Export;

template<typename Value, typename... Parameters>
class Export<Value(Parameters...)>
{
public:
    using Function = Value(Parameters...);

    constexpr Export(const char *name) : m_name(name) {}

    Value operator()(Parameters... arguments)
    {
        if (standIn)
            return (*standIn)(arguments...);
        if (!m_function || !attached) [[unlikely]]
            bind();
        return m_function(arguments...);
    }

    const std::function<Function> *standIn = nullptr; // see test::StandIn

private:
    void bind()
    {
        m_function = reinterpret_cast<Function *>(addressOf(m_name));
        if (!m_function)
            throwMissing(m_name);
    }

    const char *m_name;
    Function *m_function = nullptr;
};

#define EXPORT(result, name, parameters) inline constinit Export<result parameters> name{#name};
#include "engine/api/exports.def"
#undef EXPORT

} // namespace frontend::dll

namespace frontend {

// Times its scope in one of the engine's profiling slots.
class Profiled
{
public:
    explicit Profiled(int slot) : m_slot(slot) { dll::StartProfileMon(slot); }
    ~Profiled() { dll::EndProfileMon(m_slot); }
    Q_DISABLE_COPY_MOVE(Profiled)

private:
    int m_slot;
};

} // namespace frontend
