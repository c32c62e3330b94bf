#pragma once

#include "engine/api/exports.h"
#include "platform/processes/library.h"

namespace engine {

// A pointer to each export.
struct Api {
#define EXPORT(result, name, parameters) result(*name) parameters = nullptr;
#include "engine/api/exports.def"
#undef EXPORT
};

// The engine as its users hold it: attached for as long as this object lives.
class EngineLibrary : public Api
{
public:
    // Opens TvkTest32 and binds every export by its name.
    static Result<std::unique_ptr<EngineLibrary>> open();

    explicit EngineLibrary(const Api &api, platform::Library library = {});
    ~EngineLibrary();
    Q_DISABLE_COPY_MOVE(EngineLibrary)

private:
    platform::Library m_library;
};

} // namespace engine
