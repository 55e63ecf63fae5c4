// What shapes become in each pixel: their light, pictures and patterns. Loops that run but once or twice have their condition at
// the end: else software renderers go through them once more, for nothing.

// Surfaces -------------------------------------------------------------------------------------------------------------

#if defined(Lit) || defined(MadeCoordinates)
/// Software renderers mostly wait for one result after the other. Roots take longest: so the normal gets its length before one knows to
/// which side it turns.
void FindSurface()
{
    vec3 lie = cross(dFdx(point.eye), dFdy(point.eye)); // of the triangle, towards who looks
#ifdef Lit
    vec3 way = GetWay();
    if ((traits & OfWires) != 0)
        lie = -way;
    const float Least = 1e-36, Aside = 0.01; // normals that lie in their face light both sides alike
    float size = dot(point.normal, point.normal), ahead = dot(point.normal, lie);
    bool hasNormal = size > Least;       // NoNormal has none
    turnsAway = hasNormal ? ahead < 0 && ahead * ahead > Aside * Aside * size * dot(lie, lie) : gl_FrontFacing == point.normal.z < 0;
    if ((traits & OfSolid) != 0) {
        place -= normalize(turnsAway ? -lie : lie) * (8e-6 * length(point.eye));
        leeway = 0;                      // no hair of a wall stays alone
    }
    mirror = normalize(hasNormal ? point.normal : lie);
    bend = GetBend(mirror);
    // Where a solid bends away from the eye, pixels of its far side come through, and folds of tiny triangles whose normals face the eye:
    // they look like those beside them. What is drawn by itself may lie inside out, and is too dark at its outline.
    const float Edgewise = 0.1, Pixels = 2; // a round face turns away within a pixel there, a flat one is the same all over
    float away = dot(point.normal, way), turn = max(abs(dFdx(away)), abs(dFdy(away)));
    float least = abs(away) < Pixels * turn ? Edgewise * Edgewise * size * dot(way, way) : 0;
    bool isInside = hasNormal && turnsAway && ((traits & OfSolid) == 0 || (away > 0 && away * away > least));
    normal = isInside ? -mirror : mirror;
#else
    normal = normalize(lie);
#endif
#ifdef TellsCorner
    const float Bent = 1e-3;             // normals may also be those of another face
    toCorner = cornerEye - point.eye;
    if (hasNormal && distance(mirror, cornerNormal) < Bent && abs(dot(cornerNormal, toCorner)) < Bent * length(point.eye))
        flatNormal = cornerNormal;
#endif
}
#endif

#ifdef Lit
vec3 LimitGlow(vec3 shown)               // the strongest keep their hue too
{
    return shown / max(1, max(shown.r, max(shown.g, shown.b)));
}

vec3 GetOwnGlow()
{
    return diffuse.rgb == vec3(0) ? ambient.rgb * mix(vec3(1), point.colour.rgb, ambient.a) * view.glowOfColour : vec3(0);
}
#endif

#if defined(Lit) && defined(Shining)
vec3 GetGlow()
{
    vec3 shines = vec3(0), sight = -GetSight(point.eye);
    for (int i = 0; i < view.shiningLightCount; ++i) {
        vec3 way = view.lightPlaces[i].xyz - view.lightPlaces[i].w * point.eye, towards = normalize(way);
        if (dot(normal, towards) > 0)
            shines += view.glowOfShine * GetStrength(i, way) * view.lightShines[i].rgb * specular.rgb * GetShine(towards, sight);
    }
#ifdef InShade
    const float Dark = 0.002;            // the map holds no less
    vec3 lie = FindLie(normal, point.eye);
    for (bool isSeen = any(greaterThan(shines, vec3(Dark))); isSeen; isSeen = false) // software renderers skip dark ones
        shines *= 1 - GetShade(point.eye, normal, lie, vec4(1, 1, 1, specular.a)).taken;
#endif
    return LimitGlow(GetOwnGlow() + shines);
}
#endif

#ifdef LitLine
uniform int tellsWidth;

vec3 GetWayOfRod()
{
    vec3 right = dFdx(point.eye), up = dFdy(point.eye);
    return normalize(dot(right, right) > dot(up, up) ? right : up);
}
#endif

#ifdef Textured
#ifdef Parted
/// Of pixels that hold many texels as many are opaque as of these: with one texel for each the shadow of a net would have stripes.
vec4 FetchFine(vec2 at)
{
    const int Count = 16;
    const vec2 Even = vec2(0.7549, 0.5698);  // steps that spread evenly, and never keep time with texels
    vec4 texel = textureLod(picture, at, 0);
    vec2 along = dFdx(at), up = dFdy(at), texels = (abs(along) + abs(up)) * vec2(textureSize(picture, 0));
    if (max(texels.x, texels.y) < 2)
        return texel;
    vec2 chance = fract(sin(gl_FragCoord.xy * mat2(12.99, 78.23, 39.35, 11.14)) * 43758.55);
    int opaque = 0;
    for (int i = 0; i < Count; ++i) {
        vec2 place = fract(chance + i * Even) - 0.5;
        opaque += int(textureLod(picture, at + place.x * along + place.y * up, 0).a >= Opaque);
    }
    float share = float(opaque) / Count, least = showsOpaque == 2 ? fract(dot(gl_FragCoord.xy, Even)) : 0.5;
    const float Many = 4, Dense = 0.67, Film = 0.25;
    if (showsOpaque == 6 && mostPlaces > 1 && max(texels.x, texels.y) > Many && share > Film) {
        least = Dense;                   // one sees whole lines through a net: so few places would make dots of them
        share = textureLod(picture, at, log2(max(texels.x, texels.y)) + 1).a;
    }
    texel.a = float(share > least);
    return texel;
}
#endif

/// Pixels of a slanted face are long on its picture: the mean of some places along them is as sharp as they are narrow. Software
/// renderers do this slower by themselves, and blur what one sees squarely.
vec4 FetchAlongPixel(vec2 at, vec2 right, vec2 up)
{
    mat2 pixel = mat2(right, up) + mat2(1e-9);           // all may show the same point
    vec2 size = vec2(textureSize(picture, 0));
    mat2 texels = mat2(size.x, 0, 0, size.y) * pixel, lengths = transpose(texels) * texels;
    vec2 along = pixel * normalize(lengths[0][0] > lengths[1][1] ? lengths[0] : lengths[1]);
    float longest = length(along * size), across = max(abs(determinant(texels)) / longest, 1);
    float ratio = clamp(longest / across, 1, mostPlaces), count = ceil(ratio - 0.1), i = 0.5;
    vec4 sum = vec4(0);
    do {
        sum += textureLod(picture, at + (i / count - 0.5) * along, log2(longest / ratio));
    } while (++i < count);
    return sum / count;
}

vec4 FetchPicture()
{
    vec2 at = point.coordinates.xy;
#ifdef MadeCoordinates
    if (pictureRule == 4) {
        at = (pictureFrame * gl_FragCoord).xy;
    } else if (reflects != 0) {
        vec3 mirrored = mat3(pictureFrame) * reflect(GetSight(point.eye), normal) + vec3(0, 0, 1);
        at = mirrored.xy / (2 * length(mirrored)) + 0.5;
    } else {
        at = (pictureFrame * vec4(point.eye, 1)).xy;
    }
#endif
    vec4 texel = FetchAlongPixel(at, dFdx(at), dFdy(at));
#ifdef Parted
    if (showsOpaque == 2 || showsOpaque == 6) // from afar all leaves of a tree would be half clear
        texel = FetchFine(at);
#endif
#ifdef Bordered
    onPicture = at;
#endif
    return texel;
}


#ifdef Bordered
/// What lies on the other side of the border of an opaque pixel: nothing, or the film that bears a print.
vec4 FetchClearSide(vec4 texel, vec2 pixel, float steepness)
{
    const float Widest = 2;              // in texels or pixels: a flame fades slowly, and ends far from here
    float texels = length(pixel * vec2(textureSize(picture, 0)));
    float toEnd = min(texel.a / steepness, Widest * max(1, 1 / texels));
    for (int i = 0; i < 2; ++i) {        // pixels tell their slope by twos
        vec4 there = textureLod(picture, onPicture + (toEnd + i) * pixel, 0);
        if (there.a < texel.a)
            texel = there;
    }
    return texel;
}

/// The way to an opaque pixel from one at its border, such as that of a letter. 0: there is none. Beyond the end of a picture
/// that isn't repeated there may be none: labels end there, too. Nobody sees any beyond the view. The texel becomes that of its
/// clear side. The print has another colour there than here where a narrow stroke lies between.
ivec2 FindOpaque(inout vec4 texel, float ofSurface, out vec3 here, out vec3 there)
{
    const float Farthest = 8, Finest = 4;
    float opacity = texel.a;
    vec2 right = dFdx(onPicture), up = dFdy(onPicture), slope = vec2(dFdx(opacity), dFdy(opacity));
    float steepness = length(slope), distance = max((1 - opacity) / max(steepness, 1e-6), 1);
    vec2 texels = (abs(right) + abs(up)) * vec2(textureSize(picture, 0));
    if (distance > Farthest || max(texels.x, texels.y) > Finest) // from afar there are few
        return ivec2(0);
    vec2 reach = (view.sampleCount > 0 ? 0.5 : 0.1) * (abs(right) + abs(up)); // smooth pixels may lie there in part
    for (int i = 0; i < 8; ++i) {        // farther on, or on any side: pixels tell their slope by twos
        vec2 way = i < 4 ? round((distance + i) * slope / steepness) : vec2(i % 2, 1 - i % 2) * (i < 6 ? 2 : -2);
        vec2 at = onPicture + way.x * right + way.y * up;
        vec2 ends = floor(max(onPicture, at) + reach) - floor(min(onPicture, at) - reach); // between both
        vec2 pixel = gl_FragCoord.xy - view.origin + way;
        bool isWithin = ends * (1 - repeats) == vec2(0) && pixel == clamp(pixel, vec2(0), view.size);
        vec2 nearer = mix(onPicture, at, 0.75); // on a bent face the pixel may lie there
        if (!isWithin || textureGrad(picture, nearer, right, up).a * ofSurface < Opaque)
            continue;
        vec4 opaque = FetchAlongPixel(at, right, up);
        if (opaque.a * ofSurface < Opaque)
            continue;
        vec4 clear = FetchClearSide(texel, (onPicture - at) / length(way), steepness);
        float part = clear.a > 0 ? max((opacity - clear.a) / (opaque.a - clear.a), 1e-2) : 1;
        here = clamp(mix(clear.rgb, texel.rgb, 1 / part), 0, 1);
        there = opaque.rgb;
        texel = clear;
        return ivec2(way);
    }
    return ivec2(0);
}
#endif
#endif

// What isn't there -----------------------------------------------------------------------------------------------------

bool IsPixelCutOff()
{
#ifdef Cut
#if defined(Lit) || defined(Unlit)
    place = StepBehindMirror(place, point.eye);
#else
    place -= view.mirrorNormal * view.mirrorOffset; // a line in the mirror's plane would darken its border
#endif
#endif
#if defined(SmoothCut) && defined(Lit) && defined(GL_ARB_sample_shading)
    vec4 even = vec4(point.eye, 1) * gl_FragCoord.w, along = dFdx(even), up = dFdy(even);
    float size = length(dFdx(point.eye)) + length(dFdy(point.eye));              // of the pixel
    int kept = 0, i = -1;                // its middle, which may lie beside the surface
    bool isBorder = false;
    do {
        vec4 there = even + (i < 0 ? vec4(0) : view.samples[i].x * along + view.samples[i].y * up);
        bool isKept = !IsCutOff(place - point.eye + there.xyz / there.w);
        if (i < 0)
            isBorder = nearestBorder < size;
        if (isKept)
            kept |= i >= 0 ? 1 << i : isBorder ? 0 : ~0;
    } while (isBorder && ++i < view.sampleCount);
    gl_SampleMask[0] = kept;
    return kept == 0;
#else
    return IsCutOff(place);
#endif
}

#ifdef Outline
uniform vec2 fading;                     // see Look

bool IsOutlineHidden()
{
    vec4 own = view.projection * vec4(point.eye, 1);
    if (gl_FragCoord.z != clamp(gl_FragCoord.z, 0, 1) && abs(own.z) < own.w)
        return true;                     // it lies beyond all that is seen: who clamps depths would see it there
#if defined(BehindFaces) && defined(FaceDepths)
    return point.wall.w > 0 && !IsHidden();
#elif defined(FaceDepths)
    return point.wall.w > 0 ? IsHidden() : point.wall.w < 0 && IsSideCovered();
#else
    return false;
#endif
}
#endif

#ifdef Pixels
uniform int isSmoothLetter;

/// It gets as many samples of the pixel as it covers of it.
bool IsBesideLetter(float covered)
{
#ifdef GL_ARB_sample_shading
    const int All = 31;
    int samples = isSmoothLetter != 0 ? int(covered * float(view.sampleCount) + 0.5) : All;
    gl_SampleMask[0] = (1 << samples) - 1;
    return samples == 0;
#else
    return isSmoothLetter != 0 && covered < 0.5;
#endif
}
#endif

void main()
{
#if defined(LeafMaterials) && !defined(HandsOnAnswer)
    TakeMaterial(material);
#endif
#ifdef HandsOnAnswer
    traits = handedOn.traits;
#elif defined(Lit) || defined(LitLine)
    traits = GetTraits();
#endif
    later = vec4(0, 0, 0, 1);
#if defined(Lit) || defined(Unlit)
    facePlane = PackRise(vec2(dFdx(gl_FragCoord.z), dFdy(gl_FragCoord.z)));
#else
    facePlane = 0u;
#endif
    place = point.eye;
#ifdef LiesAside
    place += point.aside;                // of the outline itself
#endif
#if defined(Lit) || defined(MadeCoordinates)
    FindSurface();
#endif
    if (IsPixelCutOff())
        discard;
#ifdef Outline
    if (IsOutlineHidden())
        discard;
#endif
#ifdef UnderFaces
#ifdef BehindFaces
    const bool isWanted = true;          // what is hidden
#else
    const bool isWanted = false;
#endif
    if (IsUnderFace() != isWanted)
        discard;
#ifdef Cut
    if (IsLostInCut())
        discard;
#endif
#endif
#ifdef OnFaces
    float depth;
    if (IsCovered(depth))
        discard;
#ifdef Pen
    depth -= GetStepOverEdges(point.colour.rgb) * gl_FragCoord.w * 0.5;
#endif
    facePlane = texelFetch(facePlanes, ivec2(gl_FragCoord.xy), 0).r; // lines ask the face that was here
    gl_FragDepth = depth;
#endif
#if defined(UnderFaces) && !defined(OnFaces) && !defined(LitLine)
    gl_FragDepth = ComeBeforeFace();
#endif
#ifdef Pen
    if (IsBesideLine())
        discard;
#endif
#ifdef Symbols
    vec2 aside = gl_FragCoord.xy - view.origin - symbolMiddle;
    if (max(abs(aside.x), abs(aside.y)) >= 0.5 * view.symbolSize || !IsOfSymbol(symbol[GetRowOfSymbol(aside)], symbol[SymbolSize], aside))
        discard;
#endif
#if defined(OneSide) && defined(Lit)
    if (turnsAway != (shownSide == Backs))
        discard;
#endif

#ifdef HandsOnAnswer
    vec4 colour = vec4(vec3(0), handedOn.opacity);
#elif defined(ToldByPoints)
    vec4 colour = point.colour;
#else
    vec4 colour = vec4(point.colour.rgb, point.colour.a * opacity);
#endif
#ifdef Textured
    vec4 texel = FetchPicture();
#ifdef MadeCoordinates
    const bool hasPicture = true;
#else
    bool hasPicture = !(point.coordinates.x > FarthestCoordinate);
#endif
#ifdef Parted
    float ofSurface = pictureRule == 3 ? 1 : colour.a, shown = hasPicture ? ofSurface * texel.a : colour.a;
#ifdef Bordered
    vec3 here, there;
    ivec2 toOpaque = FindOpaque(texel, ofSurface, here, there);
    bool isBorder = hasPicture && toOpaque != ivec2(0);
    float ofClearSide = ofSurface * texel.a;
    if (shown >= Opaque || (showsOpaque != 0 ? !isBorder : isBorder && ofClearSide == 0))
        discard;
#else
    if (shown >= Opaque != (showsOpaque != 0))
        discard;
#endif
#endif
    if (hasPicture)
        TingeWithPicture(colour, texel);
#endif
#ifdef Lit
#ifdef HandsOnAnswer
    answer = Answer(handedOn.always, handedOn.matt, handedOn.least, handedOn.shine);
#else
    answer = GetAnswer(colour.rgb);
#endif
    later.yz = vec2((traits & TakesShadows) != 0 ? PackNormal(normal) : MirrorNormal, gl_FragCoord.z);
#if defined(Normals)
    result = vec4(normal * 0.5 + 0.5, 1);
    return;
#elif defined(Facing)
    result = vec4(0, abs(dot(normal, GetSight(point.eye))), 0, 1);
    return;
#elif !defined(Unlit) && !defined(Shining)
#ifdef Band
    rod = point.rod;
#endif
    colour.rgb = Light(normal);
#endif
#endif
#ifdef LitLine
    vec3 way = GetWayOfRod(), towards = -GetSight(point.eye), normal = normalize(towards - dot(towards, way) * way);
    later.yz = vec2(PackNormal(normal), gl_FragCoord.z);
#ifdef Normals                           // it covers the shade behind it, and takes none: its sides are too narrow to tell any
    result = vec4(normal * 0.5 + 0.5, 0);
    return;
#endif
    rod = vec4(way, 1);
    mirror = normal;
    bend = GetBend(normal);
    answer = GetAnswer(colour.rgb);
    colour.rgb = Light(normal);
#endif
#ifdef Bordered
    if (showsOpaque != 0) {              // over the clear side, which came with the others
        float part = (shown - ofClearSide) / (1 - ofClearSide);
        vec3 lit = pictureRule == 3 ? vec3(1) : colour.rgb;
        vec3 opaque = texelFetch(seen, ivec2(gl_FragCoord.xy) + toOpaque, 0).rgb, tinge = abs(opaque - lit * there);
        float clarity = 1 - max(tinge.r, max(tinge.g, tinge.b)); // of the glass over it, at most
        result = vec4(opaque + clarity * lit * (here - there), max(part, view.minOpacity));
        return;
    }
#endif
#ifdef Textured
    if (hasPicture)
        ShowPicture(colour, texel);
#endif
#ifdef Shining
    colour.rgb = GetGlow();
#elif defined(LitLine) || (defined(Lit) && !defined(Unlit))
    colour.rgb = LimitGlare(colour.rgb, colour.a, normal, point.eye);
    later.w = PackShine(1 - matt / max(colour.rgb, 1e-6), answer.shine.a);
#if defined(Lit) && !defined(OneLight)
    if (view.glowOfShine > 0)            // in mirrors, over which no glow is laid
        colour.rgb += view.glowOfShine * LimitGlow(GetOwnGlow());
#endif
#endif
#ifdef Pixels
    if (colour.a == 0 || IsBesideLetter(texel.a))
        discard;
#endif
#if defined(HandsOnAnswer) || defined(ToldByPoints)
    result = colour;
#else
    result = vec4(colour.rgb, max(colour.a, view.minOpacity));
#endif
#ifdef Outline
    result.a *= clamp(fading.x + fading.y * gl_FragCoord.w, 0, 1);
#endif
#ifdef LitLine
    if (tellsWidth != 0)
        result.a = point.colour.a;
#endif
#ifdef PassesRods
    const float Dense = 0.85;            // beyond it they cover more and more of what glass before them has tinged already
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 before = texelFetch(rods, pixel, 0);
    float clear = 1 - before.a;
    if (gl_FragCoord.z > texelFetch(rodDepths, pixel, 0).r)
        result = vec4(before.rgb + clear * result.rgb, result.a * min(clear / (1 - Dense), 1));
#endif
}
