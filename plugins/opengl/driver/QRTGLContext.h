#pragma once

#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisTexturesStorageManager.h"
#include "card/QRTVisuContext.h"
#include "opengl/batches/Painter.h"
#include "opengl/driver/QRTGLTexture.h"
#include "opengl/gl/CardContext.h"
#include "opengl/leaves/LeafLists.h"
#include "opengl/meshes/GlyphAtlas.h"
#include "opengl/meshes/ImageAtlas.h"
#include "opengl/meshes/LetterShapes.h"
#include "opengl/sections/KeptSections.h"
#include "opengl/sheets/SheetStore.h"
#include "opengl/streams/QRTGLStateMachine.h"
#include "opengl/surroundings/EffectPainter.h"
#include "opengl/surroundings/EffectShapes.h"
#include "opengl/surroundings/SurroundingsPainter.h"
#include "opengl/targets/CrowdedLines.h"
#include "opengl/targets/FarthestDepths.h"
#include "opengl/targets/ScreenQuad.h"
#include "opengl/targets/ShadowOverlay.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <memory>

namespace QRTInternal {

/// A context and what draws in it.
class QRTGLContext : public QRTVisuContext
{
public:
    static constexpr int SamplesWhenSmooth = 4;

    /// Null where the machine has no OpenGL. No device: the context that stands for none.
    static QRTGLContext* Create(QRTVisuContext* partner, QRTNativeDevice* device);

    void MakeCurrent() override;
    void BuildCharacterFont() override;
    void ReleaseSensitiveData() override;
    QRTVisGPUStorageManager* GetGPUStorageManager() override { return _gpuStorageManager.get(); }
    QRTVisTexturesStorageManager* GetTexturesStorageManager() override { return _texturesStorageManager.get(); }
    std::uint16_t IsExtensionPresent(const char* name) override;

    QRTGLStateMachine& GetState() { return static_cast<QRTGLStateMachine&>(*_stateMachine); }

    /// How often the card has lost all it had: who keeps something there makes it anew.
    std::uint32_t CountLosses() const { return _losses; }

    /// Software renderers hold what they drew into until its context ends, or much later.
    void NoteSamples(std::size_t count) { _mostSamples = std::max(_mostSamples, count); }
    bool MayRest() const { return _mostSamples <= (std::size_t{1} << 23); } ///< else it takes too much meanwhile

    // While it is current
    void GiveBack();   ///< what has the size of the last picture: the next one may be small
    void BeginFrame(); ///< what is not needed any more leaves the card
    std::uint64_t GetTimeOfFrame() const { return _timeOfFrame; } ///< its beginning; for all that moves by itself
    CardContext& GetCard() { return *_card; }
    Painter& GetPainter() { return _tools->painter; }
    SheetPainter& GetSheet() { return _tools->sheet; }
    SheetStore& GetSheetStore() { return _tools->sheetStore; }
    LetterShapes& GetLetters() { return _tools->letters; }
    ScreenQuad& GetQuad() { return _tools->quad; }
    CrowdedLines& GetCrowdedLines() { return _tools->crowdedLines; }
    LeafLists& GetLeafLists() { return *_leafLists; }
    /// For one view at a time: who draws another one meanwhile gets others.
    std::shared_ptr<KeptSections> GetSections() const
    {
        return _sections.use_count() > 1 ? std::make_shared<KeptSections>() : _sections;
    }
    SurroundingsPainter& GetSurroundings() { return _tools->surroundings; }
    EffectPainter& GetEffects() { return _tools->effects; }
    EffectShapes& GetEffectShapes() { return _tools->effectShapes; }
    ShadowOverlay& GetShadows() { return _tools->shadows; }
    GlyphAtlas& GetGlyphs() { return _tools->glyphs; }
    ImageAtlas& GetImages() { return _tools->images; }
    FarthestDepths& GetFarthestDepths() { return _tools->farthestDepths; }
    GLuint GetWhite(); ///< a texture of one white pixel
    Samplers& GetSamplers() { return _tools->samplers; }

private:
    struct Tools
    {
        ~Tools() { glDeleteTextures(1, &white); }

        Painter painter;
        SheetPainter sheet{painter};
        SheetStore sheetStore;
        LetterShapes letters;
        ScreenQuad quad;
        CrowdedLines crowdedLines;
        SurroundingsPainter surroundings;
        EffectPainter effects;
        EffectShapes effectShapes{painter, effects};
        ShadowOverlay shadows;
        GlyphAtlas glyphs;
        ImageAtlas images;
        FarthestDepths farthestDepths;
        GLuint white = 0;
        Samplers samplers;
    };

    QRTGLContext(QRTVisuContext* partner, QRTNativeDevice* device, std::unique_ptr<CardContext> card);
    ~QRTGLContext() override = default;
    void Prepare();
    void MakeTools();
    void Renew();

    std::unique_ptr<CardContext> _card; ///< null: this one stands for none
    std::uint32_t _losses = 0;
    std::size_t _mostSamples = 0; ///< of a picture
    std::uint64_t _timeOfFrame = 0;
    const std::shared_ptr<KeptSections> _sections = std::make_shared<KeptSections>();
    // Until ReleaseSensitiveData
    std::unique_ptr<Tools> _tools;
    std::unique_ptr<LeafLists> _leafLists;
};

} // namespace QRTInternal
