#ifdef FollowsSkin
/// Lines have the way to it in place of their normal, see ShapePoint. Edges lie in their faces.
void RiseToSkin()
{
    vec3 way = normal * inner * around;
    float most = max(GetPixelSize(gl_Position.w), 0);
    vec4 risen = view.projection * vec4(point.eye + way * min(most / max(length(way), 1e-30), 1), 1);
    bool isUnder = isClosed == 0 && havePointsColours == 0 && min(risen.w, gl_Position.w) > 0;
    point.toSkin = isUnder ? (risen.xyz / risen.w - gl_Position.xyz / gl_Position.w) * 0.5 * vec3(view.size, 1) : vec3(0);
    gl_Position.z += min(point.toSkin.z, 0) * 2 * gl_Position.w;
}
#endif

#ifdef ToldByPoints
uniform vec3 facePlace;                  // see Face.glsl
uniform float opacity;

/// What the pixels of a thin line ask faces with, most of it before the division by w: see IsUnderFace.
void TellPixels()
{
    vec4 own = view.projection * vec4(point.eye, 1);
    vec3 toPixels = 0.5 * vec3(view.size, 1);
    float w = gl_Position.w, pixel = view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x;
    vec3 depth = view.depthOfPlace;
    point.seen = vec3(own.xy * toPixels.xy + (toPixels.xy + view.origin - facePlace.xy) * own.w, depth.y * mix(1, point.eye.z, depth.z));
#ifdef Outline
    bool isEdge = point.isEdge != 0;
#else
    bool isEdge = isClosed != 0;
#endif
    point.lastDepth = depth.x;
    point.pixelDepth = pixel;
    point.sag = GetSag(isEdge);
    point.reach = GetReachOfSamples();
    point.beside = vec3(0);
    point.hairOfCut = 0;
#ifdef FollowsSkin
    point.beside = point.toSkin * w;
#endif
#ifdef LiesAside
    vec4 side = view.projection * vec4(point.eye + point.aside, 1);
    point.beside = (side.xyz / side.w - own.xyz / own.w) * toPixels * w;
#endif
    if (facePlace.z > 0) {               // cut faces stand before their place
        vec4 ahead = view.projection * vec4(point.eye + vec3(0, 0, GetHairOfCut(point.eye)), 1);
        point.hairOfCut = 0.5 * (own.z / own.w - ahead.z / ahead.w) * w / pixel;
    }
#ifdef Outline
    point.way = own.w;
    point.most = 0.5 * (view.outlineOffset + GetHair(w, point.colour.rgb));
#endif
    point.colour.a = max(point.colour.a * opacity, view.minOpacity);
}
#endif

#if defined(Lit) || defined(Unlit)
float GetStepOfPrint()                   // back, before the division by w; farther where it is seen from its edge
{
    const float Edgewise = 0.1;
    float pixel = view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x;
    float facing = normal == vec3(0) ? 1 : abs(dot(normalize(TurnNormal(normal)), GetSight(point.eye)));
    float most = gl_Position.w > 0 ? MostUnderPrints * gl_Position.w : 1;
    return 2 * min(PixelsUnderPrints * pixel, most) / max(facing, Edgewise);
}
#endif

#if defined(Lit) || defined(Unlit)
/// All triangles in a plane have the same depths there, wherever their corners lie.
void LieInPlane()
{
    const float Edgeways = 1e-4;
    vec2 seen = gl_Position.xy / gl_Position.w;
    bool isParallel = view.projection[2][3] == 0;
    vec3 ahead = vec3((seen * (view.projection[3][3] - view.projection[2][3]) + view.projection[2].xy - view.projection[3].xy) /
                          vec2(view.projection[0][0], view.projection[1][1]), -1);
    vec3 way = isParallel ? vec3(0, 0, -1) : ahead;
    float slope = dot(normal, way);
    if (abs(slope) > Edgeways * length(way)) {
        float z = ahead.z + way.z * dot(normal, point.eye - ahead) / slope;
        z += GetHairOfCut(vec3(0, 0, z)); // places are rounded, too
        gl_Position.z = (view.projection[2][2] * z + view.projection[3][2]) / (view.projection[2][3] * z + view.projection[3][3]) * gl_Position.w;
    }
    gl_Position.z -= 2 * StepOfCuts * coordinates.x * gl_Position.w;
}
#endif

#ifdef Symbols
void PlaceSymbol()                       // on whole pixels, also in samples
{
    float rest = fract(view.symbolSize * 0.5); // of an odd size a pixel is in the middle
    symbolMiddle = floor((gl_Position.xy / gl_Position.w * 0.5 + 0.5) * view.size - view.sampleShift + 0.5 - rest) + rest;
    // Points are drawn by their middle alone: one beside the picture that reaches into it is a larger one in its outermost pixel
    vec2 inPicture = clamp(symbolMiddle, vec2(0.5), view.size - 0.5), beside = abs(symbolMiddle - inPicture);
    float far = max(beside.x, beside.y);
    gl_PointSize = view.symbolSize + 2 * far;
    gl_Position.xy = ((far < 0.5 * view.symbolSize ? inPicture : symbolMiddle) / view.size * 2 - 1) * gl_Position.w;
}
#endif

#ifdef Pixels
void PlaceCornerOfPicture()              // a number of whole pixels from the place
{
    vec2 pixel = floor((gl_Position.xy / gl_Position.w * 0.5 + 0.5) * view.size - view.sampleShift + 0.5) + tint.xy;
    vec2 atPixel = (pixel / view.size * 2 - 1) * gl_Position.w;
#if defined(Fenced) && !defined(Cut)     // a fence cuts it where it runs, planes leave it whole or take all of it
    point.eye.xy += (atPixel - gl_Position.xy) / vec2(view.projection[0][0], view.projection[1][1]);
#endif
    gl_Position.xy = atPixel;
    point.coordinates = vec3(tint.zw, 0);
}
#endif

#ifdef HandsOnAnswer
void HandOnAnswer()
{
#ifdef LeafMaterials
    TakeMaterial(FindMaterial());
#endif
    Answer answer = GetAnswer(point.colour.rgb);
    float shown = point.colour.a * opacity;
    handedOn.always = answer.always;
    handedOn.matt = answer.matt;
    handedOn.least = answer.least;
    handedOn.shine = answer.shine;
    handedOn.towards = view.lightPlaces[0].xyz;
    handedOn.opacity = max(shown, view.minOpacity);
    handedOn.traits = GetTraits() | (shown < view.glareOpacity ? IsLimited : 0);
}
#endif

void main()
{
#ifdef Pieces
    FetchCorner();
#else
#ifdef Outline
    texel = 2 * gl_VertexID;
#endif
#ifdef LeafColours
    colourPlace = uint(leafColour);
#endif
#endif
    FetchFrames();
    point.eye = GetEye(place);
#ifdef Band
    MoveToSideOfRod();
#endif
    gl_Position = view.projection * vec4(point.eye, 1);
#if defined(Lit) || defined(Unlit)
    MoveToGrid();
    if (isCutFace != 0)
        LieInPlane();
#endif
#ifdef Head
    LieOnFace();
#endif
#if defined(Pen) && defined(Pieces)
    FindStartOfLine();
#endif
#ifdef TellsCut
    point.isCut = texelFetch(areCut, int(instance.x)).x;
#endif
#ifdef FaceDepths
    point.wall = vec4(0);
    point.outwards = point.rim = vec3(0);
    point.isEdge = 0;
#endif
#ifdef LiesAside
    point.aside = vec3(0);
    point.isEdge = 0;
#endif
#ifdef Outline
#ifdef Pen
    rod = 0;
#endif
#ifdef Pieces
    if (what.z == OfOutline)             // others of the call show always
#endif
        PlaceOutline();
#endif
#ifdef Pieces
    if (!isThere)
        gl_Position = BeyondAll;
#endif
#ifdef Levels
    if (!IsAtLevel())
        gl_Position = BeyondAll;
#endif

    point.colour = FindColour();
#ifdef HandsOnAnswer
    HandOnAnswer();
#elif defined(LeafMaterials)
    material = FindMaterial();
#endif
#if defined(Symbols) || defined(Pixels)
    gl_Position.z -= GetHair(gl_Position.w) + GetStepOverLabels(HighlightPrecedence); // as far as any line
#elif defined(LitLine)
    ComeBeforeRod();
#elif !defined(Lit) && !defined(Unlit)
#ifdef FollowsSkin
    RiseToSkin();
#endif
    gl_Position.z -= GetHair(gl_Position.w, point.colour.rgb);
#if defined(UnderFaces) && !defined(OnFaces) && !defined(Outline)
    gl_Position.z -= GetStepOverEdges(point.colour.rgb);
#endif
    if (areHighlightsAlone != 0 && !IsHighlight(point.colour.rgb))
        gl_Position = BeyondAll;
#else
    gl_Position.z += view.highlightedFaceOffset;
    if (isPrint != 0)
        gl_Position.z += GetStepOfPrint();
    if (isWire != 0)
        gl_Position.z -= PartOfWires * GetPrecedence(point.colour.rgb) * GetHair(gl_Position.w);
#endif
#ifdef Joined
    FindNeighbours();
#endif
#ifdef Tinted
    point.colour *= tint;
#endif
#ifdef Lit
    point.normal = FindNormal();
#endif
#ifdef TellsCorner
    cornerEye = point.eye;
    cornerNormal = normalize(point.normal);
#endif
#ifdef Textured
    point.coordinates = vec3(coordinates, 0);
#endif
#if defined(OnFaces) && !defined(Pen)
    StandOnFace();
#endif
    gl_PointSize = 1;
#ifdef Symbols
    PlaceSymbol();
#endif
#ifdef ClipsAtCut
    gl_ClipDistance[0] = FindRoomBeforeCut(point.eye, GetPixelSize(gl_Position.w));
#endif
#ifdef Pixels
    PlaceCornerOfPicture();
#endif
#ifdef ToldByPoints
    TellPixels();
#endif
}
