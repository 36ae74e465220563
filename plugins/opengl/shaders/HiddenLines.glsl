// Which lines and symbols are seen: all surfaces have been drawn before them, and their depths are read here.

#ifdef COMPARED
in float raised, noise;
flat in float steps, room;
in vec2 middle;
uniform sampler2DRect surfaces; // their depths

// The place may lie beside the view, where another one is. Nothing lies far behind all else.
float GetDepthAt(vec2 place)
{
    float depth = texture(surfaces, clamp(place, view.xy + 0.5, view.xy + view.zw - 0.5)).r;
    return depth > 0.0 ? depth : -1.0;
}

// In the window's pixels
vec2 GetMiddle() { return view.xy + (middle * gl_FragCoord.w * 0.5 + 0.5) * view.zw; }

// Where the line or symbol lies, but for rounding. What is drawn over others is compared as it is drawn.
float GetOwnDepth() { return gl_FragCoord.z + raised * gl_FragCoord.w; }

// What rounding does to it
float GetNoise() { return noise * gl_FragCoord.w; }

// So that GL's own test takes nothing that is seen, and what lies in one place keeps its order. What is seen at the border
// of a surface, far behind it, stays behind its lines.
float GetDepthOn(float surface, bool isSeen)
{
    float before = max(GetNoise() - raised * gl_FragCoord.w, 0.0), most = gl_FragCoord.z + 4.0 * gl_FragCoord.w / steps;
    return max(gl_FragCoord.z, isSeen ? surface + clamp(most - surface, 0.0, before) : 0.0);
}

// A pixel of a surface. From there all is measured in pixels, also into the depth: a face that is turned away by 45
// degrees has a slope of 1.
struct Pixel {
    vec2 place;    // its middle
    float surface; // its depth there
    float scale;   // makes pixels of depths
    float noise;   // what rounding does to them
};

float GetDepthFrom(Pixel pixel, vec2 way) { return pixel.scale * (pixel.surface - GetDepthAt(pixel.place + way)); }

// Whether the surface hides an edge. This runs beside the middle of the pixel, so it is compared with what its faces have
// there: one comes from the pixels before, and another may begin beyond.
bool IsEdgeHidden(Pixel pixel)
{
    // Where it passes the middle, above or beside. Some drivers tell the place on it that is nearest to the middle.
    float depth = GetOwnDepth();
    vec2 middle = GetMiddle(), aside = middle - pixel.place, way = vec2(0.0, 1.0);
    vec2 along = vec2(dFdx(middle).x, dFdy(middle).y), slope = vec2(dFdx(depth), dFdy(depth));
    if (along.x < along.y) aside = aside.yx, way = way.yx, along = along.yx, slope = slope.yx;
    aside /= max(along.x, 0.5);
    float behind = pixel.scale * (pixel.surface - depth + slope.x * aside.x), away = min(abs(aside.y), 1.0);
    if (aside.y < 0.0) way = -way;

    float before = GetDepthFrom(pixel, -way), beyond = GetDepthFrom(pixel, way), change = abs(before);
    float ahead = -before * away, bend = abs(before + beyond), even = 0.07 * change + 0.005 + 3.0 * pixel.noise;
    float slack = 0.1 * change + 4.0 * pixel.noise;
    // An even face goes on below the edge, which may be that of a rib right behind its plating. What is steeper than 63
    // degrees may also be a row of narrow parts: then what begins beyond doesn't meet it at the edge.
    if (bend < even && change < 2.0) return behind > ahead + slack;
    float farther = GetDepthFrom(pixel, 2.0 * way), rise = beyond - farther;
    // Wherever three pixels in a row tell where the face leads, the edge lies there, and hardly deeper: so stringers
    // stay hidden below the folds of a hull, and the lower rim of a plate, which runs right inside the upper one.
    if (min(bend, abs(GetDepthFrom(pixel, -2.0 * way) - 2.0 * before)) < even) {
        float there = beyond + rise * (1.0 - away), least = abs(there - ahead) < 0.3 ? ahead : max(ahead, 0.0);
        return behind > clamp(there, least, change * (away + 0.2) + 0.1) + slack;
    }
    // A narrower one may fall by up to 88 degrees, down to what begins beyond. That may rise from the edge, but what
    // rises steeply is something else, unless it goes on evenly.
    bool isEven = abs(GetDepthFrom(pixel, 3.0 * way) - 2.0 * farther + beyond) < 0.05 * rise + 3.0 * pixel.noise;
    float there = beyond + (rise < 1.0 || isEven ? max(rise, 0.0) * (1.0 - away) : 0.0);
    float most = clamp(there, min(change * away, 1.0), max(30.0 * (away + 0.1), -before));
    return behind > most + 0.3 + 4.0 * pixel.noise;
}

#ifndef ONLY_EDGES
// What the depth changes to the next pixel, the greater one of both ways; at a border as far as the line.
float GetChange(Pixel pixel, vec2 last, vec2 next)
{
    // Parts that stand one behind the other look like a face, too, but a steeper one.
    const float steepest = 4.0; // 76 degrees
    // At its border a face ends beside other things, so the smaller change counts. Where both sides are nearer, or both
    // farther, it is none of a face.
    vec2 change = min(abs(last), abs(next));
    change = mix(min(change, steepest), change, lessThan(last * next, vec2(0.0)));
    // A face may be one pixel wide. A line on its border lies beside the middle of that pixel, and so far the face may
    // fall away: as it does from the pixel before, or down to what is seen beyond the line. That may rise from there, but
    // what rises steeply is something else.
    vec2 aside = GetMiddle() - pixel.place, reach = abs(aside) + 0.1, way = 2.0 * step(0.0, aside) - 1.0;
    vec2 beyond = mix(last, next, step(0.0, aside)), before = last + next - beyond;
    vec2 farther = vec2(GetDepthFrom(pixel, vec2(2.0 * way.x, 0.0)), GetDepthFrom(pixel, vec2(0.0, 2.0 * way.y)));
    vec2 rise = beyond - farther;
    vec2 fall = max(beyond + max(rise, 0.0) * step(rise, vec2(1.0)), -reach * before);
    fall = min(fall, 30.0 * reach); // 88 degrees
    // A surface that goes on evenly beyond the line has no border there. Something else stands on it, and lines behind
    // it would show at the foot.
    fall = mix(fall, vec2(0.0), lessThan(abs(farther - 2.0 * beyond), 0.05 * abs(beyond) + 3.0 * pixel.noise));
    change = max(change, fall);
    return max(change.x, change.y);
}

// Whether another facet meets this one, which has such a slope, between here and there. A ring around a shaft has facets
// of its own, and runs below some of the shaft's: it would look dashed.
bool IsOnRoundPart(Pixel pixel, vec2 slope)
{
    // All around, ever farther: facets may be small or large in the picture.
    for (vec2 way = vec2(1.0, 0.0); abs(way.x + way.y) < 90.0; way = (way.y == 0.0 ? 1.0 : 2.0) * vec2(-way.y, way.x)) {
        float rise = dot(slope, way), ahead = GetDepthFrom(pixel, way) - rise; // behind the plane
        vec2 next = vec2(GetDepthFrom(pixel, way + vec2(1.0, 0.0)), GetDepthFrom(pixel, way + vec2(0.0, 1.0)));
        vec2 there = next - ahead - rise;
        bool isBetween = ahead * (dot(there - slope, way) - ahead) >= 0.0;
        // The next one is turned by 2 to 27 degrees, of which these are the tangents. What is turned less may be
        // rounding, and what is turned more is another face.
        float turn = distance(slope, there) / (1.0 + dot(slope, there));
        if (isBetween && turn > 0.03 + 1.5 * pixel.noise && turn < 0.5) return true;
    }
    return false;
}

bool IsLineHidden(Pixel pixel)
{
    vec2 last = vec2(GetDepthFrom(pixel, vec2(-1.0, 0.0)), GetDepthFrom(pixel, vec2(0.0, -1.0)));
    vec2 next = vec2(GetDepthFrom(pixel, vec2(1.0, 0.0)), GetDepthFrom(pixel, vec2(0.0, 1.0)));
    float behind = pixel.scale * (pixel.surface - GetOwnDepth()) - GetChange(pixel, last, next);
    return behind > room || (behind > 0.0 && !IsOnRoundPart(pixel, 0.5 * (next - last)));
}
#endif

// Whether the surface, so deep at this place, hides the line or symbol.
bool IsHidden(float surface, vec2 place)
{
    float scale = steps / gl_FragCoord.w;
    Pixel pixel = Pixel(floor(place) + 0.5, surface, scale, scale * GetNoise());
#ifndef ONLY_EDGES
    if (room > 0.0 || shift.z == 0.0) return IsLineHidden(pixel);
#endif
    return IsEdgeHidden(pixel);
}
#endif

#ifdef BESIDE
#if defined(CLIPPED) || defined(SECTIONED)
// Whether a cut has taken what would be seen so deep at a place in the window.
bool IsGoneAt(vec2 place, float depth)
{
    float clip = (depth - gl_DepthRange.near) / gl_DepthRange.diff;
    float z = (clip * projection[3][3] - projection[3][2]) / (projection[2][2] - clip * projection[2][3]);
    vec2 way = (2.0 * (place - view.xy) / view.zw - 1.0) * (projection[2][3] * z + projection[3][3]);
    way -= projection[2].xy * z + projection[3].xy;
    return IsGone(vec3(way / vec2(projection[0][0], projection[1][1]), z), 0.0);
}
#endif

// Half the pixels of a contour lie over the surface, and where this bends away it is already nearer there. So lines are
// also compared with what lies beside them, unless it is the same even surface that goes on there.
bool IsSeen(float surface)
{
    vec2 place = GetMiddle();
    vec2 along = abs(dFdx(place)) + abs(dFdy(place));
    vec2 across = along.x < along.y ? vec2(1.0, 0.0) : vec2(0.0, 1.0);
    float here = GetDepthAt(place), before = GetDepthAt(place - across), after = GetDepthAt(place + across);
    float last = GetDepthAt(place - across.yx), next = GetDepthAt(place + across.yx);
    // The border of a detail may run between the line and the middle of its pixel. Depths outside are 1.
    if (here == 1.0) here = min(last, next);
    if (here == 1.0) here = min(before, after);
    if (here == 1.0) here = surface;
#if defined(CLIPPED) || defined(SECTIONED)
    // So may a cut: what stands before the line hides it, though it is missing beyond. Faces that end at the line may be
    // nearer there, too, by 88 degrees, and the line may lie in the cut.
    float nearest = max(max(before, after), max(last, next));
    vec2 beyond = floor(place + (before < after ? -across : across)) + 0.5;
    bool isFar = steps * (nearest - GetOwnDepth()) > 30.0 * gl_FragCoord.w;
    if (isFar && IsGoneAt(beyond, nearest) && !IsGoneAt(mix(beyond, place, 1.1), nearest)) here = before = after = nearest;
#endif
    if (!IsHidden(here, place)) return true;
    float depth = GetOwnDepth();
    float part = dot(fract(place), across); // the line runs between this pixel and the next or the last one
    bool isBeside = (part > 0.45 && depth >= after) || (part < 0.55 && depth >= before);
    return isBeside && before < 1.0 && after < 1.0 && abs(before - 2.0 * here + after) >= 0.1 * abs(before - after);
}

bool IsSeen()
{
    float surface = GetDepthAt(gl_FragCoord.xy);
    bool isSeen = IsSeen(surface);
    gl_FragDepth = GetDepthOn(surface, isSeen);
    return isSeen;
}
#elif defined(THIN)
bool IsSeen()
{
    float surface = GetDepthAt(gl_FragCoord.xy);
    bool isSeen = !IsHidden(surface, gl_FragCoord.xy);
    gl_FragDepth = GetDepthOn(surface, isSeen);
    return isSeen;
}
#elif defined(COMPARED)
// Whether an even surface runs from the middle, where it has this depth, to this pixel: then it goes on behind one of
// them as it does between. On round parts it rises by up to a third more or less there.
bool IsEven(float surface, float atMiddle)
{
    vec2 place = floor(GetMiddle()) + 0.5;
    float behind = GetDepthAt(2.0 * place - gl_FragCoord.xy), beyond = GetDepthAt(2.0 * gl_FragCoord.xy - place);
    float rise = atMiddle - surface, most = 0.3 * abs(rise) + 2.0 * GetNoise();
    return abs(surface - beyond - rise) <= most || abs(behind - atMiddle - rise) <= most;
}

// However steep a face is, lines and symbols lie flat on it. But parts that stand before them cover what hangs over.
bool IsSeen()
{
    float surface = GetDepthAt(gl_FragCoord.xy), here = GetDepthAt(GetMiddle()), depth = GetOwnDepth();
    gl_FragDepth = gl_FragCoord.z;
    // A symbol goes with its point. But what stands before the middle of a line may end beside it.
    if (IsHidden(here, GetMiddle())) {
#ifdef POINT
        return false;
#else
        gl_FragDepth = depth; // not before the edges of what hides it
        return depth < here && depth >= surface && !IsEven(surface, here);
#endif
    }
    // The surface goes on from the line itself: where that is an edge, the pixel in its middle may show the other face.
    // What may lie behind a round part goes with that pixel.
    float away = distance(gl_FragCoord.xy, GetMiddle());
    float atMiddle = mix(surface, depth, distance(gl_FragCoord.xy, floor(GetMiddle()) + 0.5) / max(away, 0.1));
    bool isEven = IsEven(surface, atMiddle);
    if (!isEven && room > 0.0) isEven = IsEven(surface, atMiddle = here);
    if (isEven) gl_FragDepth += surface - atMiddle;
    // What comes nearer by less than 1.5 pixels' size with each pixel, as faces of 56 degrees do, is no part before it.
    float evenly = gl_DepthRange.diff * away * GetStep() * gl_FragCoord.w;
    if (isEven || surface - gl_FragCoord.z <= 1.5 * evenly) gl_FragDepth = max(gl_FragDepth, GetDepthOn(surface, true));
    return true;
}
#endif
