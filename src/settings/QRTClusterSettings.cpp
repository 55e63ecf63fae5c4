#include "settings/QRTClusterSettings.h"
#include "settings/FirstUse.h"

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

QRTSettingRepository* repository = nullptr;

QRTSettingRepository& GetRepository()
{
    return QRTReadOnFirstUse<QRTInitializeClusterRepository>(repository);
}

int Get(Setting which)
{
    GetRepository();
    return settings[static_cast<std::size_t>(which)].value;
}

void Set(Setting which, int value)
{
    ClusterSetting& setting = settings[static_cast<std::size_t>(which)];
    if (GetRepository().WriteSetting(setting.key, &value, 1) == 1)
        setting.value = value;
}

} // namespace

void QRTInitializeClusterRepository(int mode)
{
    repository = QRTSettingRepository::GetRepository("VisualizationCluster");
    const int off = 0;
    if (mode == 1) {
        for (const ClusterSetting& setting : settings)
            repository->WriteSetting(setting.key, &off, 1);
        repository->SaveRepository();
    } else if (mode == 2)
        repository->ResetToAdminValues();

    for (ClusterSetting& setting : settings) {
        setting.value = off;
        repository->ReadSetting(setting.key, &setting.value, 1);
    }
}

void QRTCommitClusterRepository()
{
    if (repository)
        repository->Commit();
}

void QRTSaveClusterRepository()
{
    if (repository)
        repository->SaveRepository();
}

void QRTRollbackClusterRepository()
{
    if (repository)
        repository->Rollback();
    QRTInitializeClusterRepository(0);
}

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
