#pragma once

#include "system/QRTEventSubscriber.h"

enum QRTMaterialNotificationType : std::int32_t;

/// Lays a texture on primitives: it computes texture coordinates for their vertices. This one projects the picture along the
/// shortest side of a box round the vertices. Derive from it for other ways. Whoever uses one holds it by `AddReference`, and lets
/// it go by `SubReference` and then `Destroy`.
class QRTMappingOperator : public QRTEventSubscriber
{
    QRTDeclareClass(QRTMappingOperator, QRTBaseUnknown)
public:
    QRTMappingOperator() = default;
    QRTMappingOperator(const QRTMappingOperator& other) : QRTEventSubscriber(other) {}

    virtual int Destroy(); ///< 1: it lives on, since somebody holds it

    // Each vertex has three floats, and so has each texture coordinate. The functions with indices or an object call the shortest
    // one.
    virtual void ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                           int normalCount, const int* triangles, int triangleCount, const int* strips,
                                           int stripCount, const int* stripLengths, const int* fans, int fanCount,
                                           const int* fanLengths, const float* uv, int uvCount, float* result,
                                           const QRTBaseUnknown* object) const;
    virtual void ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                           int normalCount, const float* uv, int uvCount, float* result,
                                           const QRTBaseUnknown* object) const;
    virtual void ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                           int normalCount, const float* uv, int uvCount, float* result) const;
    virtual int NeedUVMesh() const { return 0; } ///< 1: it needs the parameters of surfaces
    virtual void SendMaterialNotification(QRTMaterialNotificationType type);

    int AddReference() { return ++_users; }
    int SubReference() { return --_users; }
    int GetReferenceNumber() const { return _users; }
    unsigned short GetId() const { return _id; }

protected:
    ~QRTMappingOperator() override = default;

    unsigned short _id = 0;

private:
    std::atomic<int> _users = 0;
};
