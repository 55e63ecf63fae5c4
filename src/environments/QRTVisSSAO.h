#pragma once

class QRTGraphicMaterial;

/// The shade that parts throw on what lies near them, made in steps with a material each.
class QRTVisSSAO
{
public:
    QRTGraphicMaterial* GetMaterial() const { return 0 <= _step && _step < StepCount ? _materials[_step] : nullptr; }
    void NextStep() { ++_step; }
    void ResetStep() { _step = 0; }

    QRTGraphicMaterial* GetMapMaterial() const { return _mapMaterial; } ///< for the map of normals that it starts from
    bool HasPlaneInMap() const { return _hasPlaneInMap; }

protected:
    static constexpr int StepCount = 3;

    QRTGraphicMaterial* _materials[StepCount] = {};
    QRTGraphicMaterial* _mapMaterial = nullptr;
    bool _hasPlaneInMap = false;
    int _step = 0;
};
