#include "settings/QRTClusterSettings.h"
#include "settings/SmallRepository.h"

using namespace QRTInternal;

namespace {

struct ClusterSetting
{
    const char* key;
    int value = 0;
};

enum class Setting {
#define QRTName(Type, Name) Name,
    QRT_CLUSTER_SETTINGS(QRTName)
#undef QRTName
};

ClusterSetting settings[] = {
#define QRTKey(Type, Name) {#Name},
    QRT_CLUSTER_SETTINGS(QRTKey)
#undef QRTKey
};

constinit SmallRepository repository("VisualizationCluster", [](QRTSettingRepository& stored) {
    for (ClusterSetting& setting : settings) {
        setting.value = 0;
        stored.ReadSetting(setting.key, &setting.value, 1);
    }
});

int Get(Setting which)
{
    repository.Get();
    return settings[static_cast<std::size_t>(which)].value;
}

void Set(Setting which, int value)
{
    ClusterSetting& setting = settings[static_cast<std::size_t>(which)];
    if (repository.Get().WriteSetting(setting.key, &value, 1) == 1)
        setting.value = value;
}

} // namespace

void QRTInitializeClusterRepository(int mode)
{
    if (mode == 1) {
        const int off = 0;
        for (const ClusterSetting& setting : settings)
            repository.Get().WriteSetting(setting.key, &off, 1);
        repository.Save();
    }
    repository.Initialize(mode);
}

QRTDefineRepositoryFunctions(Cluster, repository)

#define QRTDefineAccessors(Type, Name)                                                                                 \
    Type QRTGet##Name()                                                                                                \
    {                                                                                                                  \
        return static_cast<Type>(Get(Setting::Name));                                                                  \
    }                                                                                                                  \
    void QRTSet##Name(Type value)                                                                                      \
    {                                                                                                                  \
        Set(Setting::Name, value);                                                                                     \
    }
QRT_CLUSTER_SETTINGS(QRTDefineAccessors)
