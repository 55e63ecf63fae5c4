#pragma once

#include "foundation/CardStorage.h"
#include "primitives3d/QRT3DIndexedLineGP.h"

/// An indexed line whose vertices and indices are also on the graphics card. Once they are, it can do without its own.
class QRT3DIndexedLineGPVBO : public QRT3DIndexedLineGP
{
    QRTDeclareClass(QRT3DIndexedLineGPVBO, QRT3DIndexedLineGP)
    friend class QRTDmuAccess;

public:
    using QRT3DIndexedLineGP::IsAKindOf;

    using QRT3DIndexedLineGP::QRT3DIndexedLineGP;
    ~QRT3DIndexedLineGPVBO() override;

    void Draw(QRTRender& render) override;
    void SetStorageIDVBO(unsigned number) override { _vertexStorage.SetNumber(number); }
    unsigned GetStorageIDVBO() const override { return _vertexStorage.GetNumber(); }
    void SetStorageIDIBO(unsigned number) override { _indexStorage.SetNumber(number); }
    unsigned GetStorageIDIBO() const override { return _indexStorage.GetNumber(); }
    int StorageIDVBOisValid() const override { return _vertexStorage.IsValid(); }
    int StorageIDIBOisValid() const override { return _indexStorage.IsValid(); }

    void EmptyVertices();
    void EmptyIndices();
    int GetIsEmpty() const { return _vertexStorage.IsAlone(); } ///< the vertices are on the card alone
    int GetIsEmptyIBO() const { return _indexStorage.IsAlone(); }

private:
    QRTInternal::CardStorage _indexStorage, _vertexStorage;
};
