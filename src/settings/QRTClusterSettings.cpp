/*
 * Keeps the cluster settings in an array that mirrors their repository. One macro list yields the
 * enum, the keys and the public accessors, so these can't get out of step. Getters answer from the
 * array once the repository has been asked for; setters write to the repository first and then to
 * the array.
 */
#include "settings/QRTClusterSettings.h"
#include "settings/SmallRepository.h"

using namespace QRTInternal;

namespace {

struct ClusterSetting
{
    const char* key;
    int value = 0;
};

// Each name is the index of its row in `settings`, as both follow the order of the list:
// ClusterLODMode is 2 in both.
enum class ClusterValue {
#define QRTName(Type, Name) Name,
    QRT_CLUSTER_SETTINGS(QRTName)
#undef QRTName
};

ClusterSetting settings[] = {
#define QRTKey(Type, Name) {#Name},
    QRT_CLUSTER_SETTINGS(QRTKey)
#undef QRTKey
};

constinit SmallRepository clusterRepository("VisualizationCluster", [](QRTSettingRepository& stored) {
    for (ClusterSetting& setting : settings) {
        // Clears what an earlier reading left, so that a setting without a stored value is 0 after
        // a new one.
        setting.value = 0;
        stored.ReadSetting(setting.key, &setting.value, 1);
    }
});

int Get(ClusterValue which)
{
    // The result isn't needed: the call makes sure that the repository has been read into the
    // array.
    clusterRepository.Get();
    return settings[static_cast<std::size_t>(which)].value;
}

void Set(ClusterValue which, int value)
{
    ClusterSetting& setting = settings[static_cast<std::size_t>(which)];
    // Only the answer 1 changes the array. A write that is refused, as for a locked setting,
    // leaves the old value in both.
    if (clusterRepository.Get().WriteSetting(setting.key, &value, 1) == 1)
        setting.value = value;
}

} // namespace

void QRTInitializeClusterRepository(int mode)
{
    // The zeros are written and saved before Initialize, which then reads them back like stored
    // values.
    if (mode == 1) {
        const int off = 0;
        for (const ClusterSetting& setting : settings)
            clusterRepository.Get().WriteSetting(setting.key, &off, 1);
        clusterRepository.Save();
    }
    clusterRepository.Initialize(mode);
}

QRTDefineRepositoryFunctions(Cluster, clusterRepository)

#define QRTDefineAccessors(Type, Name)                                                                                 \
    Type QRTGet##Name()                                                                                                \
    {                                                                                                                  \
        return static_cast<Type>(Get(ClusterValue::Name));                                                             \
    }                                                                                                                  \
    void QRTSet##Name(Type value)                                                                                      \
    {                                                                                                                  \
        Set(ClusterValue::Name, value);                                                                                \
    }
QRT_CLUSTER_SETTINGS(QRTDefineAccessors)
