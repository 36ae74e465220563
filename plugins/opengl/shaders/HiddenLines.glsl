// Which lines and symbols are seen: all surfaces have been drawn before them, and their depths are read here.

#ifdef COMPARED
in float raised;
flat in float steps, room;
in vec3 middle;
uniform sampler2DRect surfaces; // their depths

// The place may lie beside the view, where another one is. Nothing lies far behind all else.
float GetDepthAt(vec2 place)
{
    float depth = texture(surfaces, clamp(place, view.xy + 0.5, view.xy + view.zw - 0.5)).r;
    return depth > 0.0 ? depth : gl_DepthRange.near - 1.3 * gl_DepthRange.diff;
}

vec2 GetMiddle() { return view.xy + (middle.xy / middle.z * 0.5 + 0.5) * view.zw; }

// Where the line or symbol lies, but for rounding. What is drawn over others is compared as it is drawn.
float GetOwnDepth() { return gl_FragCoord.z + raised * gl_FragCoord.w; }

// What rounding does to it
float GetNoise() { return gl_DepthRange.diff * GetRounding(1.0 / gl_FragCoord.w) * gl_FragCoord.w; }

// So that GL's own test takes nothing that is seen, and what lies in one place keeps its order. What is seen at the border
// of a surface, far behind it, stays behind its lines.
float GetDepthOn(float surface, bool isSeen)
{
    float before = max(GetNoise() - raised * gl_FragCoord.w, 0.0), most = gl_FragCoord.z + 4.0 * gl_FragCoord.w / steps;
    return max(gl_FragCoord.z, isSeen ? surface + clamp(most - surface, 0.0, before) : 0.0);
}

// The plane that the surface seems to lie in around a place, as the four next pixels tell. From there all is measured
// in pixels, also into the depth: a face that is turned away by 45 degrees has a slope of 1.
struct Plane {
    vec2 place;
    float surface; // its depth there
    float scale;   // makes pixels of depths
    float noise;   // what rounding does to them
    vec2 slope;    // to the right and upwards
    float change;  // to the next pixel, the greater one; at a border as far as the line
    bool isEven;   // the four pixels do lie in it
};

float GetDepthFrom(Plane plane, vec2 way) { return plane.scale * (plane.surface - GetDepthAt(plane.place + way)); }

Plane GetPlane(float surface, vec2 place)
{
    float scale = steps / gl_FragCoord.w;
    Plane plane = Plane(place, surface, scale, GetNoise() * scale, vec2(0.0), 0.0, false);
    vec2 last = vec2(GetDepthFrom(plane, vec2(-1.0, 0.0)), GetDepthFrom(plane, vec2(0.0, -1.0)));
    vec2 next = vec2(GetDepthFrom(plane, vec2(1.0, 0.0)), GetDepthFrom(plane, vec2(0.0, 1.0)));
    plane.slope = 0.5 * (next - last);
    // Parts that stand one behind the other look like a face, too, but a steeper one.
    const float steepest = 4.0; // 76 degrees
    // At its border a face ends beside other things, so the smaller change counts. Where both sides are nearer, or both
    // farther, it is none of a face.
    vec2 change = min(abs(last), abs(next));
    change = mix(min(change, steepest), change, lessThan(last * next, vec2(0.0)));
    // A face may be one pixel wide. A line on its border lies beside the middle of that pixel, and so far the face may
    // fall away: as it does from the pixel before, or down to what is seen beyond the line. That may rise from there, but
    // what rises steeply is something else.
    vec2 aside = GetMiddle() - floor(place) - 0.5, reach = abs(aside) + 0.1, way = 2.0 * step(0.0, aside) - 1.0;
    vec2 beyond = mix(last, next, step(0.0, aside)), before = last + next - beyond;
    vec2 farther = vec2(GetDepthFrom(plane, vec2(2.0 * way.x, 0.0)), GetDepthFrom(plane, vec2(0.0, 2.0 * way.y)));
    vec2 rise = beyond - farther;
    vec2 fall = max(beyond + max(rise, 0.0) * step(rise, vec2(1.0)), -reach * before);
    fall = min(fall, 30.0 * reach); // 88 degrees
    // A surface that goes on evenly beyond the line has no border there. Something else stands on it, and lines behind
    // it would show at the foot.
    fall = mix(fall, vec2(0.0), lessThan(abs(farther - 2.0 * beyond), 0.05 * abs(beyond) + 3.0 * plane.noise));
    change = max(change, fall);
    plane.change = max(change.x, change.y);
    vec2 most = 0.05 * abs(plane.slope) + 3.0 * plane.noise;
    plane.isEven = all(lessThan(abs(last + next), most)) && plane.change < steepest;
    return plane;
}

// The next facet of a round part is turned by 2 to 27 degrees, of which these are the tangents. What is turned less may
// be rounding, and what is turned more is another face.
bool IsRound(Plane plane, float turn) { return turn > 0.03 + 1.5 * plane.noise && turn < 0.5; }

// Both searches go all around, ever farther: facets may be small or large in the picture.
const float farthest = 90.0;
vec2 GetNextWay(vec2 way) { return (way.y == 0.0 ? 1.0 : 2.0) * vec2(-way.y, way.x); }

// Whether another facet meets this one between here and there. A ring around a shaft has facets of its own, and runs
// below some of the shaft's: it would look dashed.
bool IsOnRoundPart(Plane plane)
{
    for (vec2 way = vec2(1.0, 0.0); abs(way.x + way.y) < farthest; way = GetNextWay(way)) {
        float rise = dot(plane.slope, way), ahead = GetDepthFrom(plane, way) - rise; // behind the plane
        vec2 next = vec2(GetDepthFrom(plane, way + vec2(1.0, 0.0)), GetDepthFrom(plane, way + vec2(0.0, 1.0)));
        vec2 slope = next - ahead - rise;
        bool isBetween = ahead * (dot(slope - plane.slope, way) - ahead) >= 0.0;
        float turn = distance(plane.slope, slope) / (1.0 + dot(plane.slope, slope));
        if (isBetween && IsRound(plane, turn)) return true;
    }
    return false;
}

float GetGap(Plane plane, vec2 way) { return GetDepthFrom(plane, way) - dot(plane.slope, way); } // behind the plane

// Fins and steps look like a face where each is a pixel behind the last one. Whether there is one more or less of them.
bool IsStep(Plane plane, float gap) { return abs(abs(gap) - plane.change) < 0.3 * plane.change; }

// Whether an even face goes on around the place. Other things look like one as far as the next pixels, and their edges
// would be missing: it takes a look at both sides, farther on, to tell them.
bool IsOnFace(Plane plane)
{
    vec2 toStep = vec2(0.0); // none
    for (vec2 way = vec2(2.0, 0.0); abs(way.x + way.y) < farthest; way = GetNextWay(way)) {
        float far = abs(way.x + way.y), ahead = GetGap(plane, way), back = GetGap(plane, -way);
        float less = min(abs(ahead), abs(back)), more = max(abs(ahead), abs(back)), bend = 0.5 * (less + more);

        // Round parts bend away alike on both sides, or else the edge is that of a part which begins here.
        bool isAlike = ahead * back > 0.0 && less > 0.3 * bend;
        if (isAlike && IsRound(plane, bend / (far + far * dot(plane.slope, plane.slope)))) return false;

        // Rows of such parts go on like the plane on one side only.
        if (less < 0.1 * plane.change && IsStep(plane, more)) toStep = abs(ahead) > abs(back) ? way : -way;

        // Small parts end on both sides, or others stand before them.
        if (far < 3.0 && max(less, -min(ahead, back)) > 0.15 * plane.change + 3.0 * plane.noise) return false;
    }
    // Beyond the end of a face, or of the view, something may lie as deep by chance, but only in one pixel.
    vec2 next = sign(toStep);
    return !IsStep(plane, GetGap(plane, toStep - next)) && !IsStep(plane, GetGap(plane, toStep + next));
}

// Whether the surface, so deep at this place, hides the line or symbol. Lines run beside the middle of their pixels, so
// surfaces count as moved back by what their depth changes to the next one; else lines on them would look dashed.
bool IsHidden(float surface, vec2 place)
{
    Plane plane = GetPlane(surface, place);
    float behind = plane.scale * (surface - GetOwnDepth()) - plane.change;
#ifndef ONLY_EDGES
    bool isEdge = room == 0.0 && shift.z != 0.0;
    if (!isEdge) return behind > room || (behind > 0.0 && !IsOnRoundPart(plane));
#endif
#ifdef BESIDE
    return behind > 0.0;
#else
    // What lies right behind a thin sheet is now before its surface, and ribs would shine through their plating. So an
    // even face hides the edges behind its own plane, at the very place of the line.
    float before = dot(plane.slope, GetMiddle() - floor(place) - 0.5) - 0.95 * plane.change + 4.0 * plane.noise;
    return behind > 0.0 || (behind > before && plane.isEven && IsOnFace(plane));
#endif
}
#endif

#ifdef BESIDE
// The depth in a pixel beside a place on the line; 1 where that has been cut away.
float GetSurface(vec2 place, vec2 aside)
{
#if defined(CLIPPED) || defined(SECTIONED)
    vec2 way = (floor(place + aside) + 0.5 - place) / view.zw * 2.0 * middle.z;
    vec3 there = eyePosition + vec3(way / vec2(projection[0][0], projection[1][1]), 0.0);
#endif
#ifdef CLIPPED
    if (IsClipped(there, 0.0)) return 1.0;
#endif
#ifdef SECTIONED
    if (IsCutAway(there, 0.0)) return 1.0;
#endif
    return GetDepthAt(place + aside);
}

// Half the pixels of a contour lie over the surface, and where this bends away it is already nearer there. So lines are
// also compared with what lies beside them, unless it is the same even surface that goes on there.
bool IsSeen(float surface)
{
    vec2 place = GetMiddle();
    vec2 along = abs(dFdx(place)) + abs(dFdy(place));
    vec2 across = along.x < along.y ? vec2(1.0, 0.0) : vec2(0.0, 1.0);
    float here = GetSurface(place, vec2(0.0));
    float before = GetSurface(place, -across), after = GetSurface(place, across);
    if (here == 1.0) here = min(GetSurface(place, -across.yx), GetSurface(place, across.yx));
    if (here == 1.0) here = min(before, after);
    if (here == 1.0) here = surface;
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
