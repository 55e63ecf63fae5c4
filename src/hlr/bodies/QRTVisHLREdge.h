#pragma once

#include "basics/list.h"

class QRTVisHLRPoint;
class QRTVisHLRTesselEdge;

/// A line of the model on a hidden-line body: a chain of sides, each of which ends where the next one begins.
class QRTVisHLREdge
{
public:
    QRTVisHLREdge() = default;
    QRTVisHLREdge(const QRTVisHLREdge&) = delete;
    QRTVisHLREdge& operator=(const QRTVisHLREdge&) = delete;
    virtual ~QRTVisHLREdge() = default;

    void AddTesselEdge(QRTVisHLRTesselEdge* edge) { _tesselEdges.Append(edge); }
    QRTList<QRTVisHLRTesselEdge>* GetTesselEdges() { return &_tesselEdges; }

    // The ends of the chain; null: it is empty
    QRTVisHLRPoint* GetPoint1() const;
    QRTVisHLRPoint* GetPoint2() const;

    /// The only other one that goes on at this point. Null: none, or several.
    QRTVisHLREdge* GetNextEdge(QRTVisHLRPoint* end) const;
    /// Takes the chains in that go on at this end, which moves along. They are marked as merged. -1: no such end.
    int MergeNextEdge(QRTVisHLRPoint*& end);

    int IsMerged() const { return _isMerged; }
    void SetMerged() { _isMerged = true; }
    int GetFinalState() const { return _isFinal; } ///< 1: it neither takes in nor is taken in
    void SetFinal() { _isFinal = true; }
    int GetIndex() const { return _index; }
    void SetIndex(int index) { _index = index; }

private:
    QRTList<QRTVisHLRTesselEdge> _tesselEdges;
    int _index = -1;
    bool _isMerged = false, _isFinal = false;
};
