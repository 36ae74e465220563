#pragma once

#include <functional>

class Zel4x4Matrix;
class ZelGraphicAttributeSet;
class ZelRep;

namespace zel {
// Answers the colour that names a primitive: red in the highest byte, then green, blue and alpha. 0xFFFFFFFF: it isn't
// drawn. Callers choose among three forms, from what they want to know: the attributes, whether the primitive is made
// for this walk only, and the rep of the viewpoint that the walk has begun with. The matrix places the rep in the
// scene; null: it stands there itself.
template<class Primitive> class IdentifyingCallback {
public:
    using Plain = unsigned int (*)(ZelRep* rep, Primitive* primitive, Zel4x4Matrix* matrix, void* data);
    using WithAttributes = unsigned int (*)(ZelRep* rep, Primitive* primitive, Zel4x4Matrix* matrix, void* data,
                                            ZelGraphicAttributeSet* attributes, int* isVolatile);
    using WithRoot = unsigned int (*)(ZelRep* rep, Primitive* primitive, Zel4x4Matrix* matrix, void* data,
                                      ZelGraphicAttributeSet* attributes, int* isVolatile, ZelRep* root);

    IdentifyingCallback() = default;
    IdentifyingCallback(Plain callback)
        : m_call([callback](ZelRep* rep, Primitive* primitive, Zel4x4Matrix* matrix, void* data,
                            ZelGraphicAttributeSet*, int*, ZelRep*) { return callback(rep, primitive, matrix, data); })
    {
    }
    IdentifyingCallback(WithAttributes callback)
        : m_call([callback](ZelRep* rep, Primitive* primitive, Zel4x4Matrix* matrix, void* data,
                            ZelGraphicAttributeSet* attributes, int* isVolatile,
                            ZelRep*) { return callback(rep, primitive, matrix, data, attributes, isVolatile); })
    {
    }
    IdentifyingCallback(WithRoot callback) : m_call(callback) {}

    explicit operator bool() const { return bool(m_call); }
    template<class... Arguments> unsigned int operator()(Arguments... arguments) const { return m_call(arguments...); }

private:
    std::function<unsigned int(ZelRep*, Primitive*, Zel4x4Matrix*, void*, ZelGraphicAttributeSet*, int*, ZelRep*)>
        m_call;
};
}
