#pragma once

/// Which elements are too small to be drawn. By distance: for displays around the viewer, which have no one picture.
enum QRTClusterPixelCullingMode : int {
    QRTClusterOwnCulling, ///< as the cluster is set up
    QRTClusterUsualCulling,
    QRTClusterNoCulling,
    QRTClusterDistanceCulling
};
enum QRTClusterLODMode : int {
    QRTClusterOwnLOD, ///< as the cluster is set up
    QRTClusterUsualLOD,
    QRTClusterCoarsestLOD,
    QRTClusterMiddleLOD,
    QRTClusterFinestLOD,
    QRTClusterDistanceLOD
};

// How a display cluster renders, kept in the repository "VisualizationCluster"; each is 0 without a stored value.
//
//          type                        name
// clang-format off
#define QRT_CLUSTER_SETTINGS(Setting)                              \
    Setting(int,                        ClusterFrustumCulling)     \
    Setting(QRTClusterPixelCullingMode, ClusterPixelCulling)       \
    Setting(QRTClusterLODMode,          ClusterLODMode)            \
    Setting(int,                        ClusterMasterRendering)    \
    Setting(int,                        ClusterStartupMouseMode)   \
    Setting(int,                        ClusterStartupOverlayMode)
// clang-format on

#define QRTDeclareAccessors(Type, Name)                                                                                \
    Type QRTGet##Name();                                                                                               \
    void QRTSet##Name(Type value); /* a locked one stays */
QRT_CLUSTER_SETTINGS(QRTDeclareAccessors)
#undef QRTDeclareAccessors

/// Mode 1 stores and saves 0 for all, mode 2 resets to the administrator's values, every mode reads what is stored.
void QRTInitializeClusterRepository(int mode);
void QRTCommitClusterRepository();
void QRTSaveClusterRepository();
void QRTRollbackClusterRepository();
