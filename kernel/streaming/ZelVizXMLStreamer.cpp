#include "kernel/streaming/ZelVizXMLStreamer.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/streaming/ZelVizXMLNames.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <new>
#include <string_view>

ZelVizXMLStreamer::ZelVizXMLStreamer(const ZelVizXMLStreamOptions& options) : m_options(options) {}
ZelVizXMLStreamer::~ZelVizXMLStreamer() = default;

// --- What the reps above bring along ---

void ZelVizXMLStreamer::PushMatrix(const Zel4x4Matrix& matrix)
{
    m_matrices.push_back(m_matrices.empty() ? matrix : matrix * m_matrices.back());
}

void ZelVizXMLStreamer::PopMatrix()
{
    if (!m_matrices.empty()) m_matrices.pop_back();
}

void ZelVizXMLStreamer::PushMaterial(ZelGraphicMaterial* material, _XMLMaterialInheritance inheritance)
{
    const bool wins = !GetMaterial() || inheritance == ZelXMLMaterialOverAll ||
                      (inheritance == ZelXMLMaterialOverWeak && m_materials.back().inheritance == ZelXMLMaterialWeak);
    m_materials.push_back(wins ? Material{material, inheritance} : m_materials.back());
}

void ZelVizXMLStreamer::PopMaterial()
{
    if (!m_materials.empty()) m_materials.pop_back();
}

void ZelVizXMLStreamer::SetVertexBuffer(ZelVizVertexBuffer* buffer)
{
    m_vertexBuffer = ZelRef<ZelVizVertexBuffer>::Share(buffer);
}

void ZelVizXMLStreamer::ConvertIndexedColorToRGBColor(unsigned int index, RGBAStruct& color) const
{
    int red = 0, green = 0, blue = 0;
    m_colors.GetColor(int(index), &red, &green, &blue);
    color.red = uint8_t(red), color.green = uint8_t(green), color.blue = uint8_t(blue);
}

void ZelVizXMLStreamer::SetInheritanceMode(_XMLInheritance kind, unsigned char on,
                                           const ZelGraphicAttributeSet& attributes)
{
    if (!on) {
        if (m_forced[kind] > 0) --m_forced[kind];
        return;
    }
    if (m_forced[kind]++ > 0) return; // the outermost one counts
    const auto takeColor = [&](ZelGraphicAttributeSet& to) {
        RGBAStruct color{uint8_t(attributes.GetRed()), uint8_t(attributes.GetGreen()), uint8_t(attributes.GetBlue()),
                         uint8_t(attributes.GetAlpha())};
        if (attributes.GetColor() != ZelColorTrueColor)
            ConvertIndexedColorToRGBColor(unsigned(attributes.GetColor()), color);
        to.SetColorRGBA(color.red, color.green, color.blue, color.alpha);
    };
    switch (kind) {
    case ZelXMLInheritColor: return takeColor(m_color);
    case ZelXMLInheritSeparateColor: return takeColor(m_separateColor);
    case ZelXMLInheritTransparency:
        m_alpha = attributes.IsTransparent() ? unsigned(attributes.GetAlpha()) : 255;
        return;
    case ZelXMLInheritLineType: return m_line.SetLineType(unsigned(attributes.GetLineType()));
    case ZelXMLInheritThickness: return m_line.SetRawThickness(unsigned(attributes.GetThickness()));
    default: return;
    }
}

void ZelVizXMLStreamer::SetInheritanceMode(unsigned int mode, const ZelGraphicAttributeSet& attributes,
                                           unsigned char flag)
{
    static constexpr struct {
        unsigned int bit;
        _XMLInheritance kind;
    } pairs[] = {{ZelInheritColor, ZelXMLInheritColor},
                 {ZelInheritLineType, ZelXMLInheritLineType},
                 {ZelInheritThickness, ZelXMLInheritThickness},
                 {ZelInheritSeparateColor, ZelXMLInheritSeparateColor},
                 {ZelInheritTransparency, ZelXMLInheritTransparency}};
    for (const auto& [bit, kind] : pairs) {
        if (mode & bit) SetInheritanceMode(kind, flag == 0, attributes);
        if (mode & ZelInheritanceEnd(bit)) SetInheritanceMode(kind, flag != 0, attributes);
    }
}

int ZelVizXMLStreamer::GetInheritanceMode(_XMLInheritance kind, ZelGraphicAttributeSet& attributes) const
{
    if (m_forced[kind] == 0) return 0;
    switch (kind) {
    case ZelXMLInheritColor: attributes.SetTrueColor(m_color.rgba); break;
    case ZelXMLInheritSeparateColor: attributes.SetTrueColor(m_separateColor.rgba); break;
    case ZelXMLInheritTransparency:
        if (attributes.GetColor() != ZelColorTrueColor) { // it keeps its colour
            RGBAStruct color{};
            ConvertIndexedColorToRGBColor(unsigned(attributes.GetColor()), color);
            attributes.SetColorRGBA(color.red, color.green, color.blue, 0);
        }
        attributes.attributes |= ZelGraphicAttributeSet::Transparent;
        attributes.SetAlpha(m_alpha);
        break;
    case ZelXMLInheritLineType: attributes.SetLineType(unsigned(m_line.GetLineType())); break;
    case ZelXMLInheritThickness: attributes.SetRawThickness(unsigned(m_line.GetThickness())); break;
    default: break;
    }
    return 1;
}

// --- Arrays as texts ---

template<class GetVertex>
HRESULT ZelVizXMLStreamer::StreamVertices(unsigned int count, ZelUnicodeString& text, GetVertex getVertex)
{
    ResetBuffer();
    for (unsigned int i = 0; i < count; ++i) {
        const ZelMathVectorf vertex = getVertex(i);
        if (i > 0) Write(',');
        if (const HRESULT result = WriteVertex(vertex.Data()); result < 0) return result;
    }
    text += GetTextBuffer();
    return S_OK;
}

HRESULT ZelVizXMLStreamer::StreamVertexArray(float* coordinates, unsigned int count, ZelUnicodeString& text,
                                             int normals)
{
    if (count == 0) return S_FALSE;
    if (!coordinates) return E_INVALIDARG;
    const Zel4x4Matrix* const matrix = GetMatrix() && !GetMatrix()->IsIdentity() ? GetMatrix() : nullptr;
    return StreamVertices(count, text, [&](unsigned int i) {
        const float* const v = coordinates + 3 * size_t(i);
        if (!matrix) return ZelMathVectorf(v[0], v[1], v[2]);
        if (!normals) return ZelMathVectorf(*matrix * ZelMathPointf(v[0], v[1], v[2]));
        const ZelMathVectorf turned = *matrix * ZelMathVectorf(v[0], v[1], v[2]);
        const float square = turned * turned;
        if (!(square > 1e-14f)) return ZelMathVectorf(1, 0, 0);
        const float factor = float(1 / std::sqrt(double(square)));
        return turned * (matrix->determinant < 0 ? -factor : factor);
    });
}

HRESULT ZelVizXMLStreamer::StreamNormalArray(float* normals, unsigned int count, ZelUnicodeString& text)
{
    return StreamVertexArray(normals, count, text, 1);
}

HRESULT ZelVizXMLStreamer::StreamVertexArrayFromIndices(float* coordinates, unsigned int count, unsigned int* indices,
                                                        ZelUnicodeString& text)
{
    if (count == 0) return S_FALSE;
    if (!coordinates || !indices) return E_INVALIDARG;
    const Zel4x4Matrix* const matrix = GetMatrix();
    return StreamVertices(count, text, [&](unsigned int i) {
        const float* const v = coordinates + indices[i];
        const ZelMathPointf point(v[0], v[1], v[2]);
        return ZelMathVectorf(matrix ? *matrix * point : point);
    });
}

HRESULT ZelVizXMLStreamer::StreamTextureArray(float* coordinates, unsigned int count, unsigned int dimension,
                                              unsigned int stride, ZelUnicodeString& text, unsigned int* usedDimension)
{
    if (count == 0) return S_FALSE;
    if (!coordinates || dimension > 3) return E_INVALIDARG;
    if (dimension == 0) {
        if (stride == 0) stride = 3;
        for (size_t i = 0; i < count; ++i)
            for (unsigned int k = dimension; k < std::min(stride, 3u); ++k)
                if (coordinates[i * stride + k] != 0) dimension = k + 1;
    }
    if (usedDimension) *usedDimension = dimension;
    stride = std::max(stride, dimension);
    ResetBuffer();
    for (size_t i = 0; i < count; ++i) {
        if (i > 0) Write(',');
        for (unsigned int k = 0; k < dimension; ++k) {
            if (k > 0) Write(' ');
            if (const HRESULT result = Write(coordinates[i * stride + k]); result < 0) return result;
        }
    }
    text += GetTextBuffer();
    return S_OK;
}

HRESULT ZelVizXMLStreamer::StreamIndexArray(unsigned int* indices, unsigned int count, ZelUnicodeString& text,
                                            unsigned char raw)
{
    if (count == 0) return S_FALSE;
    if (!indices) return E_INVALIDARG;
    ResetBuffer();
    for (unsigned int i = 0; i < count; ++i) {
        if (i > 0) Write(' ');
        if (const HRESULT result = Write(raw ? indices[i] : indices[i] / 3); result < 0) return result;
    }
    text += GetTextBuffer();
    return S_OK;
}

// --- And back ---

namespace {
template<class Visit> void ForEachPiece(std::string_view text, const char* separators, Visit visit)
{
    for (size_t begin = 0, end; (begin = text.find_first_not_of(separators, begin)) != text.npos; begin = end) {
        end = std::min(text.find_first_of(separators, begin), text.size());
        visit(text.substr(begin, end - begin));
    }
}

int CountPieces(std::string_view text, const char* separators)
{
    int count = 0;
    ForEachPiece(text, separators, [&](std::string_view) { ++count; });
    return count;
}

constexpr const char *blanks = " \t\r\n", *blanksAndCommas = " \t\r\n,";

// 0 for what isn't a number as a whole.
template<class Number> Number Parse(std::string_view piece)
{
    if (piece.starts_with('+') && !piece.starts_with("+-")) piece.remove_prefix(1);
    Number number{};
    const auto [end, error] = std::from_chars(piece.data(), piece.data() + piece.size(), number);
    return error == std::errc() && end == piece.data() + piece.size() && std::isfinite(double(number)) ? number
                                                                                                       : Number{};
}

// Numbers of a text in a new array; null without any, or without memory for them.
template<class Number> HRESULT ParseAll(const ZelUnicodeString& text, const char* separators, int multiple,
                                        Number*& numbers, unsigned int& count)
{
    numbers = nullptr;
    count = 0;
    const std::string_view characters = text.ConvertToChar();
    const int found = CountPieces(characters, separators);
    if (found == 0) return S_FALSE;
    if (found % multiple != 0) return E_FAIL;
    numbers = new (std::nothrow) Number[size_t(found)];
    if (!numbers) return ZelTellShortMemory(), E_OUTOFMEMORY;
    Number* next = numbers;
    ForEachPiece(characters, separators, [&](std::string_view piece) { *next++ = Parse<Number>(piece); });
    count = unsigned(found / multiple);
    return S_OK;
}
}

HRESULT ZelVizXMLStreamer::UnStreamVertexArray(const ZelUnicodeString& text, float*& coordinates, unsigned int& count)
{
    return ParseAll(text, blanksAndCommas, 3, coordinates, count);
}

HRESULT ZelVizXMLStreamer::UnStreamNormalArray(const ZelUnicodeString& text, float*& normals, unsigned int& count)
{
    return UnStreamVertexArray(text, normals, count);
}

HRESULT ZelVizXMLStreamer::UnStreamIndexArray(const ZelUnicodeString& text, unsigned int*& indices, unsigned int& count)
{
    return ParseAll(text, blanks, 1, indices, count);
}

HRESULT ZelVizXMLStreamer::UnStreamTextureArray(const ZelUnicodeString& text, float*& coordinates, unsigned int& count,
                                                unsigned int& dimension)
{
    coordinates = nullptr;
    count = dimension = 0;
    const std::string_view characters = text.ConvertToChar();
    const int vertices = CountPieces(characters, ",");
    if (vertices == 0) return S_FALSE;
    int used = 0; // by the first vertex
    ForEachPiece(characters, ",", [&](std::string_view vertex) {
        if (used == 0) used = CountPieces(vertex, blanks);
    });
    if (used > 3) return E_FAIL;
    coordinates = new (std::nothrow) float[3 * size_t(vertices)]();
    if (!coordinates) return ZelTellShortMemory(), E_OUTOFMEMORY;
    float* next = coordinates;
    ForEachPiece(characters, ",", [&](std::string_view vertex) {
        int component = 0;
        ForEachPiece(vertex, blanks, [&](std::string_view piece) {
            if (component < used) next[component++] = Parse<float>(piece);
        });
        next += 3;
    });
    count = unsigned(vertices);
    dimension = 3;
    return S_OK;
}

// --- Single values ---

HRESULT ZelVizXMLStreamer::WriteVertex(const float* vertex)
{
    char text[48];
    return WriteData(text, size_t(ZelVizXMLFormatVertex(const_cast<float*>(vertex), text, 0)));
}

HRESULT ZelVizXMLStreamer::WriteTriangle(const unsigned int& a, const unsigned int& b, const unsigned int& c)
{
    char text[48];
    return WriteData(text, size_t(ZelVizXMLFormatTriangle(a, b, c, text, 0)));
}

HRESULT ZelVizXMLStreamer::Write(const float& value)
{
    char text[16];
    const char* const end = std::to_chars(text, std::end(text), value, std::chars_format::general, 6).ptr;
    return WriteData(text, size_t(end - text));
}

HRESULT ZelVizXMLStreamer::Write(const unsigned int& value)
{
    char text[16];
    return WriteData(text, size_t(std::to_chars(text, std::end(text), value).ptr - text));
}

template<class Number> HRESULT ZelVizXMLStreamer::ReadNumbers(Number** values, int count)
{
    Number read[3];
    const char* next = m_text.data() + m_position;
    const char* const end = m_text.data() + m_text.size();
    for (int i = 0; i < count; ++i) {
        while (next < end && std::isspace(static_cast<unsigned char>(*next))) ++next;
        if (end - next > 1 && next[0] == '+' && next[1] != '-') ++next;
        const auto [behind, error] = std::from_chars(next, end, read[i]);
        if (error != std::errc()) return E_FAIL;
        next = behind;
    }
    for (int i = 0; i < count; ++i) *values[i] = read[i];
    m_position = size_t(next - m_text.data());
    return S_OK;
}

HRESULT ZelVizXMLStreamer::ReadVertex(float* vertex)
{
    float* values[] = {vertex, vertex + 1, vertex + 2};
    return ReadNumbers(values, 3);
}

HRESULT ZelVizXMLStreamer::ReadTriangle(unsigned int& a, unsigned int& b, unsigned int& c)
{
    unsigned int* values[] = {&a, &b, &c};
    return ReadNumbers(values, 3);
}

HRESULT ZelVizXMLStreamer::Read(float& value)
{
    float* values[] = {&value};
    return ReadNumbers(values, 1);
}

HRESULT ZelVizXMLStreamer::Read(unsigned int& value)
{
    unsigned int* values[] = {&value};
    return ReadNumbers(values, 1);
}

HRESULT ZelVizXMLStreamer::Read(char& character)
{
    if (m_position >= m_text.size()) return E_FAIL;
    character = m_text[m_position++];
    return S_OK;
}

// --- The text ---

HRESULT ZelVizXMLStreamer::WriteData(const void* data, unsigned long size)
{
    constexpr unsigned long step = 512000;
    if (const HRESULT result = ReallocateBuffer(m_position + size + 1, step); result < 0) return result;
    const size_t covered = std::min(size_t(size), m_text.size() - m_position);
    m_text.replace(m_position, covered, static_cast<const char*>(data), size);
    m_position += size;
    return S_OK;
}

HRESULT ZelVizXMLStreamer::ReallocateBuffer(unsigned long needed, unsigned long step)
{
    constexpr unsigned long leastStep = 1024;
    for (; step >= leastStep; step /= 10) try {
            const size_t capacity = m_text.capacity();
            if (needed >= capacity) m_text.reserve(capacity + ((needed - capacity) / step + 1) * step);
            return S_OK;
        } catch (const std::exception&) {
            continue; // less may still be there
        }
    return E_FAIL;
}

void ZelVizXMLStreamer::ResetBuffer()
{
    m_text.clear();
    m_position = 0;
}

void ZelVizXMLStreamer::SetTextBuffer(const char* text, unsigned long size)
{
    m_text.assign(text, size);
    m_position = 0;
}

void ZelVizXMLStreamer::SetTextBuffer(const ZelUnicodeString& text)
{
    m_text = text.ConvertToChar();
    m_position = 0;
}

HRESULT ZelVizXMLStreamer::GetTextBuffer(const char*& text, unsigned long& size) const
{
    text = m_text.c_str();
    size = m_text.size();
    return S_OK;
}
