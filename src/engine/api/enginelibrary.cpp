#include "engine/api/enginelibrary.h"

namespace engine {

Result<std::unique_ptr<EngineLibrary>> EngineLibrary::open()
{
    auto library = platform::Library::open("TvkTest32");
    if (!library)
        return failure(library.error());

    Api api;
    QStringList missing;
    const auto bind = [&]<typename Function>(Function *&pointer, const char *name) {
        pointer = library->find<Function>(name);
        if (!pointer)
            missing << name;
    };
#define EXPORT(result, name, parameters) bind(api.name, #name);
#include "engine/api/exports.def"
#undef EXPORT

    if (!missing.isEmpty()) {
        return failure(
            QString("The library TvkTest32 has no %1. Install the library that came with this program.")
                .arg(missing.join(", ")));
    }
    return std::make_unique<EngineLibrary>(api, std::move(*library));
}

EngineLibrary::EngineLibrary(const Api &api, platform::Library library)
    : Api(api), m_library(std::move(library))
{
    LibraryAttach();
}

EngineLibrary::~EngineLibrary()
{
    LibraryDetach();
}

} // namespace engine
