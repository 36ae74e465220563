#include "kernel/refinement/lodData.h"
#include "platform/mathematics/ZelMathVector.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

namespace {
using Point = ZelMathPoint;
using Vector = ZelMathVector;
using Triangle = std::array<int, 3>;

// A tessellation that owns its arrays.
struct Input {
    std::vector<float> positions, normals, textures;
    std::vector<int> triangles, stripLengths, strips, fanLengths, fans;

    int Add(const Point& p, const Vector& n, float u = 0, float v = 0)
    {
        positions.insert(positions.end(), {float(p.x), float(p.y), float(p.z)});
        normals.insert(normals.end(), {float(n.x), float(n.y), float(n.z)});
        textures.insert(textures.end(), {u, v, 0});
        return int(positions.size()) - 3;
    }
    void Triangle(int a, int b, int c) { triangles.insert(triangles.end(), {a, b, c}); }
    lodData Data(bool textured = false)
    {
        return {positions.data(),
                int(positions.size()),
                normals.data(),
                int(normals.size()),
                textured ? textures.data() : nullptr,
                int(triangles.size() / 3),
                triangles.data(),
                int(stripLengths.size()),
                stripLengths.data(),
                strips.data(),
                int(fanLengths.size()),
                fanLengths.data(),
                fans.data()};
    }
};

// A sheet of columns x rows squares over a function of (u, v) in [0, 1]; each facet with vertices of its own, as faces
// that were tessellated apart have them.
Input sheet(int columns, int rows, const std::function<Point(double, double)>& at, double size = 1)
{
    Input in;
    const auto normal = [&](double u, double v) {
        constexpr double h = 1e-5;
        Vector n = (at(u + h, v) - at(u - h, v)) ^ (at(u, v + h) - at(u, v - h));
        const double length = n.Norm();
        return length > 1e-14 ? n / length : Vector(at(u, v));
    };
    std::vector<Point> points;
    std::vector<Vector> normals;
    for (int j = 0; j <= rows; ++j)
        for (int i = 0; i <= columns; ++i) {
            points.push_back(size * at(double(i) / columns, double(j) / rows));
            normals.push_back(normal(double(i) / columns, double(j) / rows));
        }
    const auto add = [&](int i, int j) {
        const int k = j * (columns + 1) + i;
        return in.Add(points[k], normals[k], float(i) / float(columns), float(j) / float(rows));
    };
    for (int j = 0; j < rows; ++j)
        for (int i = 0; i < columns; ++i) {
            const int a = add(i, j), b = add(i + 1, j), c = add(i + 1, j + 1);
            in.Triangle(a, b, c);
            in.Triangle(add(i, j), add(i + 1, j + 1), add(i, j + 1));
        }
    return in;
}

Point torus(double u, double v)
{
    const double a = 2 * M_PI * std::fmod(u + 1, 1.0), b = 2 * M_PI * std::fmod(v + 1, 1.0), r = 30 + 12 * std::cos(b);
    return {r * std::cos(a), r * std::sin(a), 12 * std::sin(b)};
}
Point hills(double u, double v) { return {100 * u, 100 * v, 6 * std::sin(9 * u) * std::cos(7 * v)}; }

// All triangles of a result, unfolded by the rules of strips and fans; corners are float offsets.
std::vector<Triangle> unfold(const lodData& d)
{
    std::vector<Triangle> all;
    for (int i = 0; i < d.triangleCount; ++i)
        all.push_back({d.triangles[3 * i], d.triangles[3 * i + 1], d.triangles[3 * i + 2]});
    const int* v = d.strips;
    for (int i = 0; i < d.stripCount; v += d.stripLengths[i++]) {
        Triangle window{v[0], v[1], v[2]};
        for (int k = 2; k < d.stripLengths[i]; ++k) {
            // (a, b, c), (c, b, d), (c, d, e), (e, d, f)
            if (k > 2) window = k % 2 ? Triangle{v[k - 1], v[k - 2], v[k]} : Triangle{v[k - 2], v[k - 1], v[k]};
            all.push_back(window);
        }
    }
    v = d.fans;
    for (int i = 0; i < d.fanCount; v += d.fanLengths[i++])
        for (int k = 2; k < d.fanLengths[i]; ++k) all.push_back({v[0], v[k - 1], v[k]});
    return all;
}

using Place = std::array<float, 3>;
Place place(const lodData& d, int offset)
{
    return {d.positions[offset], d.positions[offset + 1], d.positions[offset + 2]};
}

// Triangles by their places, each turned so that its smallest corner comes first.
std::multiset<std::array<Place, 3>> shape(const lodData& d)
{
    std::multiset<std::array<Place, 3>> all;
    for (const Triangle& t : unfold(d)) {
        std::array<Place, 3> p{place(d, t[0]), place(d, t[1]), place(d, t[2])};
        std::rotate(p.begin(), std::min_element(p.begin(), p.end()), p.end());
        all.insert(p);
    }
    return all;
}

struct Edges {
    int open = 0, wrong = 0; // seen from one side only; used twice in one direction
};
Edges edges(const lodData& d)
{
    std::map<std::pair<Place, Place>, int> uses;
    for (const Triangle& t : unfold(d))
        for (int k = 0; k < 3; ++k) ++uses[{place(d, t[k]), place(d, t[(k + 1) % 3])}];
    Edges result;
    for (const auto& [edge, count] : uses) {
        result.wrong += count > 1 || edge.first == edge.second;
        result.open += !uses.count({edge.second, edge.first});
    }
    return result;
}

double distance(const Point& p, const Point& a, const Point& b, const Point& c)
{
    const Vector ab = b - a, ac = c - a, normal = ab ^ ac;
    const double square = normal.SquareNorm();
    const Vector ap = p - a;
    if (square > 0) {
        const double v = ((ap ^ ac) * normal) / square, w = ((ab ^ ap) * normal) / square;
        if (v >= 0 && w >= 0 && v + w <= 1) return std::abs(ap * normal) / std::sqrt(square);
    }
    double best = std::numeric_limits<double>::infinity();
    for (auto [s, e] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
        const Vector se = e - s;
        const double t = std::clamp((p - s) * se / std::max(se.SquareNorm(), 1e-300), 0.0, 1.0);
        best = std::min(best, p.DistanceTo(s + t * se));
    }
    return best;
}

struct Lods {
    double* sags = nullptr;
    lodData** meshes = nullptr;
    int count = 0, result = 0;
    double sag = 0;
    Lods(lodData in, std::vector<double> ratios, double start = 0, int estimate = 0)
        : count(int(ratios.size())), sag(start)
    {
        result = MakeLods(&in, &count, ratios.data(), &sag, estimate, &sags, &meshes);
    }
    Lods(const Lods&) = delete;
    ~Lods() { ClearLods(&meshes, &sags, count); }
};

struct Regrouped {
    lodData* data = nullptr;
    int result;
    explicit Regrouped(lodData in) : result(MakeStripAndFan(&in, &data)) {}
    Regrouped(const Regrouped&) = delete;
    ~Regrouped() { ClearStripAndFanStructure(&data); }
};

// Corners minus edges plus triangles: 0 for a torus, 2 for a closed shape without a handle, 1 for a sheet. A surface
// that is pinched or torn gets another number.
int characteristic(const lodData& d)
{
    std::set<Place> places;
    std::set<std::pair<Place, Place>> edges;
    const auto all = unfold(d);
    for (const Triangle& t : all)
        for (int k = 0; k < 3; ++k) {
            const Place a = place(d, t[k]), b = place(d, t[(k + 1) % 3]);
            places.insert(a);
            edges.insert(std::minmax(a, b));
        }
    return int(places.size()) - int(edges.size()) + int(all.size());
}

Point pointAt(const lodData& d, int o) { return {d.positions[o], d.positions[o + 1], d.positions[o + 2]}; }

double meanDeviation(const Input& in, const lodData& level)
{
    const auto triangles = unfold(level);
    double sum = 0;
    int samples = 0;
    for (size_t v = 0; v < in.positions.size(); v += 3 * 31, ++samples) {
        double nearest = std::numeric_limits<double>::infinity();
        for (const Triangle& t : triangles)
            nearest = std::min(nearest, distance({in.positions[v], in.positions[v + 1], in.positions[v + 2]},
                                                 pointAt(level, t[0]), pointAt(level, t[1]), pointAt(level, t[2])));
        sum += nearest;
    }
    return sum / samples;
}

TEST(Decimation, KeepsClosedSurfacesClosedAndNearInEveryUnit)
{
    const std::vector<double> ratios{0.5, 0.75, 0.9, 0.95};
    for (double size : {1e-3, 1.0, 1e6}) {
        Input in = sheet(80, 40, torus, size);
        Lods lods(in.Data(), ratios);
        ASSERT_EQ(lods.result, 1);
        ASSERT_EQ(lods.count, 4);
        for (int i = 0; i < lods.count; ++i) {
            SCOPED_TRACE(testing::Message() << size << ", level " << i);
            const lodData& level = *lods.meshes[i];
            EXPECT_EQ(edges(level).open, 0);
            EXPECT_EQ(edges(level).wrong, 0);
            EXPECT_EQ(characteristic(level), 0);
            EXPECT_NEAR(double(unfold(level).size()), (1 - ratios[i]) * 6400, 0.05 * 6400);
            const double deviation = meanDeviation(in, level);
            EXPECT_LT(deviation, lods.sags[i]);
            EXPECT_GT(deviation, lods.sags[i] / 10);
        }
    }
}

TEST(Decimation, NeverTearsPinchesOrFoldsARoughSurface)
{
    std::mt19937 random(3);
    for (int round = 0; round < 8; ++round) {
        SCOPED_TRACE(round);
        std::vector<double> noise(41 * 41);
        for (double& n : noise) n = std::normal_distribution<>(0, 0.3 * (round + 1))(random);
        const auto rough = [&](double u, double v) {
            const int i = std::clamp(int(std::lround(40 * u)), 0, 40), j = std::clamp(int(std::lround(40 * v)), 0, 40);
            return Point(100 * u, 100 * v, noise[41 * j + i]);
        };
        Input in = sheet(40, 40, rough);
        for (size_t t = in.triangles.size(); round >= 4 && t; t -= 3) // holes that touch, and loose pieces
            if (random() % 8 == 0) in.triangles.erase(in.triangles.begin() + t - 3, in.triangles.begin() + t);
        const int expected = characteristic(in.Data());
        Lods lods(in.Data(), {0.4, 0.8, 0.99});
        ASSERT_GT(lods.count, 0);
        for (int i = 0; i < lods.count; ++i) {
            const lodData& level = *lods.meshes[i];
            EXPECT_EQ(characteristic(level), expected);
            EXPECT_EQ(edges(level).wrong, 0);
            // Seen from above no triangle is turned over, as long as none was steep.
            if (round > 1) continue;
            for (const Triangle& t : unfold(level)) {
                const Point a = pointAt(level, t[0]), b = pointAt(level, t[1]), c = pointAt(level, t[2]);
                EXPECT_GT(((b - a) ^ (c - a)).z, 0);
            }
        }
    }
}

// A box of many triangles is a box of few, with its creases.
TEST(Decimation, RemovesWhatIsFlatWithoutLoss)
{
    Input in;
    const Vector axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    for (int side = 0; side < 6; ++side) {
        const Vector n = side % 2 ? -axes[side / 2] : axes[side / 2], u = axes[(side / 2 + 1) % 3], v = n ^ u;
        Input face =
            sheet(12, 12, [&](double s, double t) { return Point() + 10 * n + (20 * s - 10) * u + (20 * t - 10) * v; });
        const int base = int(in.positions.size());
        in.positions.insert(in.positions.end(), face.positions.begin(), face.positions.end());
        in.normals.insert(in.normals.end(), face.normals.begin(), face.normals.end());
        for (int index : face.triangles) in.triangles.push_back(base + index);
    }
    Lods lods(in.Data(), {0.9}, 0.25);
    ASSERT_EQ(lods.count, 1);
    const lodData& level = *lods.meshes[0];
    EXPECT_NEAR(lods.sags[0], 0.25, 1e-4);
    EXPECT_EQ(edges(level).open, 0);
    EXPECT_EQ(unfold(level).size(), 12u);
    double volume = 0;
    for (const Triangle& t : unfold(level)) {
        const Vector a(pointAt(level, t[0])), b(pointAt(level, t[1])), c(pointAt(level, t[2]));
        volume += a * (b ^ c) / 6;
        const Vector normal = ZelMathDirection((b - a) ^ (c - a));
        for (int o : t) EXPECT_GT(normal * Vector(level.normals[o], level.normals[o + 1], level.normals[o + 2]), 0.99);
    }
    EXPECT_NEAR(volume, 8000, 1e-3);
}

TEST(Decimation, TexturesDoNotSmearOverTheirSeam)
{
    Input in = sheet(80, 40, torus);
    Lods lods(in.Data(true), {0.5, 0.8});
    ASSERT_EQ(lods.count, 2);
    for (int i = 0; i < lods.count; ++i) {
        const lodData& level = *lods.meshes[i];
        EXPECT_EQ(edges(level).open, 0);
        for (const Triangle& t : unfold(level))
            for (int k = 0; k < 3; ++k) {
                const float *a = level.textures + t[k], *b = level.textures + t[(k + 1) % 3];
                EXPECT_LT(std::abs(a[0] - b[0]), 0.5);
                EXPECT_LT(std::abs(a[1] - b[1]), 0.5);
                EXPECT_LT(torus(a[0], a[1]).DistanceTo(pointAt(level, t[k])), 0.1);
            }
    }
}

// A level is off by what the picture on it moves, too: also where the face itself is flat.
TEST(Decimation, PicturesOnFlatFacesMoveNoFartherThanItTells)
{
    const auto around = [](double u, double v) {
        return Point((2 + 8 * v) * std::cos(1.5 * u), (2 + 8 * v) * std::sin(1.5 * u), 0);
    };
    const auto along = [](double u, double v) { return Point(10 * u + 3 * v, 10 * v, 0); };
    for (const auto& [name, at, farthest] :
         {std::tuple<const char*, std::function<Point(double, double)>, double>{"around", around, 3},
          {"along", along, 1e-3}}) {
        Input in = sheet(24, 24, at);
        Lods lods(in.Data(true), {0.5, 0.8, 0.95});
        ASSERT_GT(lods.count, 0) << name;
        for (int i = 0; i < lods.count; ++i) {
            const lodData& level = *lods.meshes[i];
            double moved = 0;
            for (const Triangle& t : unfold(level)) {
                Point middle;
                double u = 0, v = 0;
                for (int o : t) {
                    middle += Vector(pointAt(level, o)) / 3;
                    u += level.textures[o] / 3, v += level.textures[o + 1] / 3;
                }
                moved = std::max(moved, at(u, v).DistanceTo(middle));
            }
            EXPECT_LE(moved, 5 * lods.sags[i] + 1e-3) << name << ", level " << i;
            EXPECT_LE(moved, farthest) << name << ", level " << i;
        }
    }
}

// Where another surface goes on, a gap shows before anything else does.
TEST(Decimation, BordersMoveLeast)
{
    const auto wave = [](double u, double v) {
        return Point(24 * u, 24 * v, 4 * std::sin(3 * u + 2) * std::cos(3.4 * v));
    };
    Input in = sheet(24, 24, wave);
    Lods lods(in.Data(), {0.3, 0.5, 0.7});
    ASSERT_EQ(lods.count, 3);
    for (int i = 0; i < lods.count; ++i) {
        double farthest = 0;
        const auto triangles = unfold(*lods.meshes[i]);
        for (int k = 0; k <= 24; ++k)
            for (const Point& p : {wave(k / 24., 0), wave(k / 24., 1), wave(0, k / 24.), wave(1, k / 24.)}) {
                double nearest = std::numeric_limits<double>::infinity();
                for (const Triangle& t : triangles)
                    nearest =
                        std::min(nearest, distance(p, pointAt(*lods.meshes[i], t[0]), pointAt(*lods.meshes[i], t[1]),
                                                   pointAt(*lods.meshes[i], t[2])));
                farthest = std::max(farthest, nearest);
            }
        EXPECT_LT(farthest, lods.sags[i] / 4) << i;
    }
}

// In a ship the common border of two faces differs by more than in a watch.
TEST(Decimation, JoinsFacesThatWereRoundedApart)
{
    for (const double place : {0., 2e5}) {
        Input in = sheet(40, 20, [&](double u, double v) { return torus(u, v) + Vector(place, 0, 0); });
        std::mt19937 random(1);
        for (size_t i = 0; i < in.positions.size(); i += 3) // by one step
            if (random() % 2) in.positions[i] = std::nextafter(in.positions[i], 1e9f);
        Lods lods(in.Data(), {0.6});
        ASSERT_EQ(lods.count, 1);
        EXPECT_EQ(edges(*lods.meshes[0]).open, 0) << place;
    }
}

TEST(Decimation, RefusesRatiosAndSizesThatItCannotServe)
{
    Input in = sheet(3, 3, hills);
    const struct {
        std::vector<double> ratios;
        size_t triangles;
        int result;
    } cases[] = {{{0.5, 0.3}, 18, 0}, {{0.0, 0.5}, 18, 0}, {{1.0, 1.0}, 18, 0}, {{NAN}, 18, 0},
                 {{NAN, 0.5}, 18, 0}, {{0.3, 1.5}, 18, 1}, {{0.3}, 17, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        in.triangles.resize(3 * c.triangles);
        Lods lods(in.Data(), c.ratios);
        EXPECT_EQ(lods.result, c.result);
        EXPECT_EQ(lods.count > 0, c.result == 1);
        EXPECT_EQ(lods.meshes != nullptr, c.result == 1);
        in = sheet(3, 3, hills);
    }
}

// The estimate of a tessellated sphere is its real distance from the sphere, roughly.
TEST(Decimation, EstimatesTheSagOfTheInput)
{
    Input in = sheet(40, 20, [](double u, double v) {
        const double a = 2 * M_PI * u, b = M_PI * (v - 0.5);
        return Point(50 * std::cos(b) * std::cos(a), 50 * std::cos(b) * std::sin(a), 50 * std::sin(b));
    });
    Lods lods(in.Data(), {0.3}, 0.2, 1);
    const double real = 50 * (1 - std::cos(M_PI / 40));
    EXPECT_GT(lods.sag, real / 3);
    EXPECT_LT(lods.sag, real * 3);
    ASSERT_EQ(lods.count, 1);
    EXPECT_GE(lods.sags[0], lods.sag);
}

TEST(StripsAndFans, HoldEachTriangleOnceWithItsWinding)
{
    std::mt19937 random(11);
    std::vector<std::pair<const char*, Input>> inputs;
    inputs.emplace_back("torus", sheet(30, 20, torus));
    inputs.emplace_back("hills", sheet(25, 25, hills));

    Input holes = sheet(30, 30, hills);
    for (size_t t = holes.triangles.size() / 3; t-- > 0;)
        if (random() % 3 == 0)
            holes.triangles.erase(holes.triangles.begin() + 3 * t, holes.triangles.begin() + 3 * t + 3);
    inputs.emplace_back("holes", holes);

    Input mixed = sheet(20, 20, hills);
    for (size_t t = 0; t < mixed.triangles.size(); t += 3)
        if (random() % 2) std::swap(mixed.triangles[t], mixed.triangles[t + 1]);
    inputs.emplace_back("mixed windings", mixed);

    Input tangle; // any three of a few points: edges with many facets, and the same facet many times
    for (int i = 0; i < 12; ++i) tangle.Add({double(random() % 100), double(random() % 100), double(i)}, {0, 0, 1});
    while (tangle.triangles.size() < 900) {
        const int a = random() % 12, b = random() % 12, c = random() % 12;
        if (a != b && b != c && c != a) tangle.Triangle(3 * a, 3 * b, 3 * c);
    }
    inputs.emplace_back("tangle", tangle);

    Input fan; // already grouped, with pieces too short to be anything
    for (int i = 0; i < 14; ++i) fan.Add({std::cos(i), std::sin(i), 0.1 * i}, {0, 0, 1});
    fan.fanLengths = {1, 8, 2};
    fan.fans = {0, 0, 3, 6, 9, 12, 15, 18, 21, 3, 6};
    fan.stripLengths = {2, 0, 7, 1};
    fan.strips = {0, 3, 39, 36, 33, 30, 27, 24, 21, 9};
    inputs.emplace_back("grouped", fan);

    for (auto& [name, in] : inputs) {
        SCOPED_TRACE(name);
        lodData data = in.Data();
        Regrouped out(data);
        ASSERT_EQ(out.result, 1);
        if (name != std::string("grouped"))
            EXPECT_EQ(shape(*out.data), shape(data));
        else
            EXPECT_EQ(unfold(*out.data).size(), 11u);
        for (int i = 0; i < out.data->stripCount; ++i) EXPECT_GE(out.data->stripLengths[i], 6);
        for (int i = 0; i < out.data->fanCount; ++i) EXPECT_GE(out.data->fanLengths[i], 6);
    }
}

TEST(StripsAndFans, ShareVerticesButNotOverCreases)
{
    // Six triangles round a point: in a plane, then as a roof, which may also be wound against its normals.
    for (const auto& [crease, reversed] : {std::pair(false, false), {true, false}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << crease << reversed);
        Input in;
        const auto rim = [&, crease = crease](int i) {
            const double y = std::sin(i * M_PI / 3);
            return Point(std::cos(i * M_PI / 3), y, crease && i % 6 > 3 ? y : 0);
        };
        for (int i = 0; i < 6; ++i) {
            const Vector n = crease && i >= 3 ? Vector(0, -M_SQRT1_2, M_SQRT1_2) : Vector(0, 0, 1);
            const int a = in.Add(Point(), n), b = in.Add(rim(i), n), c = in.Add(rim((i + 1) % 6), n);
            reversed ? in.Triangle(a, c, b) : in.Triangle(a, b, c);
        }
        Regrouped out(in.Data());
        ASSERT_EQ(out.result, 1);
        const lodData& d = *out.data;
        EXPECT_EQ(shape(d), shape(in.Data()));
        EXPECT_EQ(d.positionCount, 3 * (crease ? 10 : 7));
        EXPECT_EQ(d.stripCount + d.fanCount, crease ? 0 : 1);
        for (const Triangle& t : unfold(d)) {
            const Point a = pointAt(d, t[0]);
            const Vector facing = ZelMathDirection((pointAt(d, t[1]) - a) ^ (pointAt(d, t[2]) - a));
            for (int o : t)
                EXPECT_NEAR(facing * Vector(d.normals[o], d.normals[o + 1], d.normals[o + 2]), reversed ? -1 : 1, 1e-6);
        }
    }
}

// Nothing here may hang, crash or fill the memory; what comes out has only places that went in.
TEST(MeshModule, SurvivesHostileInput)
{
    constexpr int many = 20000;
    std::mt19937 random(5);
    const Vector up(0, 0, 1);
    const auto rim = [](int i) {
        return Point(100 * std::cos(i * 2 * M_PI / many), 100 * std::sin(i * 2 * M_PI / many), 0);
    };
    const float bad[] = {NAN, INFINITY, -INFINITY, 3e38f, -3e38f, 1e-40f};
    const std::pair<const char*, std::function<void(Input&)>> cases[] = {
        {"all in one place",
         [&](Input& in) {
             for (int i = 0; i < many; ++i)
                 in.Triangle(in.Add({1, 1, 1}, up), in.Add({1, 1, 1}, up), in.Add({1, 1, 1}, up));
         }},
        {"one hub",
         [&](Input& in) {
             for (int i = 0; i < many; ++i)
                 in.Triangle(in.Add({0, 0, 50}, Vector(rim(i)) / 100), in.Add(rim(i), up), in.Add(rim(i + 1), up));
         }},
        {"two hubs",
         [&](Input& in) {
             for (int i = 0; i < many / 2; ++i) {
                 const int a = in.Add(rim(2 * i), up), b = in.Add(rim(2 * i + 2), up);
                 in.Triangle(in.Add({0, 0, 50}, up), a, b);
                 in.Triangle(in.Add({0, 0, -50}, up), b, a);
             }
         }},
        {"a book of pages",
         [&](Input& in) {
             for (int i = 0; i < many; ++i)
                 in.Triangle(in.Add({0, 0, 0}, up), in.Add({0, 0, 9}, up), in.Add(rim(i), up));
         }},
        {"one triangle, many times",
         [&](Input& in) {
             const int a = in.Add({0, 0, 0}, up), b = in.Add({9, 0, 0}, up), c = in.Add({0, 9, 0}, up);
             for (int i = 0; i < many; ++i) in.Triangle(a, b, c);
         }},
        {"a dense cloud",
         [&](Input& in) {
             const auto any = [&] {
                 return in.Add({random() % 999 * 2e-5, random() % 999 * 2e-5, random() % 999 * 2e-5}, up);
             };
             in.Triangle(in.Add({0, 0, 0}, up), in.Add({900, 0, 0}, up), in.Add({0, 900, 0}, up));
             for (int i = 0; i < many; ++i) in.Triangle(any(), any(), any());
         }},
        {"a line",
         [&](Input& in) {
             for (int i = 0; i < many; ++i)
                 in.Triangle(in.Add({i * 1.0, 0, 0}, up), in.Add({i + 1.0, 0, 0}, up), in.Add({i + 2.0, 0, 0}, up));
         }},
        {"no numbers, huge and tiny ones",
         [&](Input& in) {
             in = sheet(50, 50, hills);
             for (int i = 0; i < 200; ++i) in.positions[random() % in.positions.size()] = bad[i % 6];
             for (int i = 0; i < 200; ++i) in.normals[random() % in.normals.size()] = bad[i % 6];
         }},
        {"wild indices and lengths",
         [&](Input& in) {
             in = sheet(50, 50, hills);
             for (int i = 0; i < 200; ++i) in.triangles[random() % in.triangles.size()] = int(random());
             in.stripLengths = {-5, 4, 1, 3};
             in.strips = {0, 3, -6, 9, 0, 1, 2, 2000000000};
             in.fanLengths = {5, -1};
             in.fans = {0, 3, 6, 1 << 30, 9};
         }},
    };
    for (const auto& [name, fill] : cases) {
        SCOPED_TRACE(name);
        Input in;
        fill(in);
        std::set<Place> places;
        for (size_t v = 0; v < in.positions.size(); v += 3) places.insert(place(in.Data(), int(v)));
        const auto expectKnownPlaces = [&](const lodData& d) {
            for (const Triangle& t : unfold(d))
                for (int o : t) ASSERT_TRUE(o >= 0 && o < d.positionCount && places.count(place(d, o)));
        };
        for (bool textured : {false, true}) {
            Regrouped out(in.Data(textured));
            if (out.result) expectKnownPlaces(*out.data);
            Lods lods(in.Data(textured), {0.5, 0.9, 0.999}, 0.2, 1);
            for (int i = 0; i < lods.count; ++i) expectKnownPlaces(*lods.meshes[i]);
        }
    }
    Regrouped none({});
    EXPECT_EQ(none.result, 0);
    EXPECT_EQ(none.data, nullptr);
}
}
