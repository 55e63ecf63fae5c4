#pragma once

#include "system/QRTEventSubscriber.h"

enum QRTMaterialNotificationType : std::int32_t;

/// Lays a texture on the vertices of a primitive. This one projects the box round them along its shortest side;
/// applications derive their own. Those who use it hold it by `AddReference`; they let go with `SubReference`, then
/// `Destroy`.
class QRTMappingOperator : public QRTEventSubscriber
{
    QRTDeclareClass(QRTMappingOperator, QRTBaseUnknown)
public:
    QRTMappingOperator() = default;
    QRTMappingOperator(const QRTMappingOperator& other) : QRTEventSubscriber(other) {}

    virtual int Destroy(); ///< 1: somebody holds it, it lives on

    // Three floats a vertex, also in the result. The forms with lists of indices and an object call the shortest one.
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
    virtual int NeedUVMesh() const { return 0; } ///< 1: it lays textures along the parameters of surfaces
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
