#pragma once

#include "primitives3d/QRT3DIndexedLineGP.h"

/// An indexed line whose vertices and indices are also on the graphics card. Once they are, it can do without its own.
class QRT3DIndexedLineGPVBO : public QRT3DIndexedLineGP
{
    QRTDeclareClass(QRT3DIndexedLineGPVBO, QRT3DIndexedLineGP)
    friend class QRTDmuAccess;

public:
    using QRT3DIndexedLineGP::QRT3DIndexedLineGP;
    ~QRT3DIndexedLineGPVBO() override;

    void Draw(QRTRender& render) override;
    void SetStorageIDVBO(unsigned number) override { _vertexStorage.number = number; }
    unsigned GetStorageIDVBO() const override { return _vertexStorage.number; }
    void SetStorageIDIBO(unsigned number) override { _indexStorage.number = number; }
    unsigned GetStorageIDIBO() const override { return _indexStorage.number; }
    int StorageIDVBOisValid() const override { return _vertexStorage.IsValid(); }
    int StorageIDIBOisValid() const override { return _indexStorage.IsValid(); }

    void EmptyVertices();
    void EmptyIndices();
    int GetIsEmpty() const { return _vertexStorage.isAlone; } ///< the vertices are on the card alone
    int GetIsEmptyIBO() const { return _indexStorage.isAlone; }

private:
    struct Storage
    {
        std::uint32_t number : 31 = 0;
        std::uint32_t isAlone : 1 = 0;
        bool IsValid() const { return number != 0 && number != NoStorage; }
    };
    Storage _indexStorage, _vertexStorage;
};
