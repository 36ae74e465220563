#pragma once

#include "kernel/core/ZelMaterialTypes.h"
#include "platform/framework/ZelEventSubscriber.h"

#include <atomic>

class ZelMappingOperator;
class ZelMutex;
class ZelShaderEffect;
class ZelStreamer;
class ZelTexturePixelImage;
enum ZelMaterialNotificationType : int32_t;

// The surface description that reps carry: colours, coefficients, and a texture with the way it is put on. Every change
// is announced with a ZelMaterialNotification, also those of the mapping operator; of the texture image, whether it is
// transparent, but no new pixels.
//
// Owners share it by a count of its own, which starts at 0: they take it with AddReference and give it back with
// SubReference followed by Destroy.
class ZelGraphicMaterial : public ZelEventSubscriber {
    ZEL_CLASS(ZelGraphicMaterial, ZelBaseUnknown)
    ZelGraphicMaterial();
    // Null colours are white; the coefficients come in the order of their types, but for shininess, the first one.
    ZelGraphicMaterial(const float* ambientColor, const float* diffuseColor, const float* specularColor,
                       const float shininess, const float ambient, const float diffuse, const float specular,
                       const float transparency, const float reflection);
    ZelGraphicMaterial(ZelTexturePixelImage* image, const ZelTextureFunction function, const ZelTextureFilter filterA,
                       const ZelTextureFilter filterB, const ZelMappingFunction mapping,
                       const ZelTextureWrapping wrappingS, const ZelTextureWrapping wrappingT, const float* color,
                       ZelMappingOperator* mappingOperator);
    ZelGraphicMaterial(const ZelGraphicMaterial& source);
    ZelGraphicMaterial& operator=(const ZelGraphicMaterial& source);
    ~ZelGraphicMaterial() override;

    void AddReference() { ++m_owners; }
    void SubReference() { --m_owners; }
    int GetReferenceNumber() const { return m_owners; }
    // Ends a material without owners; frames that still draw it keep it until they have ended. 0: it is gone.
    static int Destroy(ZelGraphicMaterial* material);
    virtual void Destroy() { Destroy(this); }
    static void Reset() {}

    virtual void Stream(ZelStreamer& streamer, int);
    virtual void UnStream(ZelStreamer& streamer);

    // --- Colours and coefficients, all within 0 and 1. Far faces of glass are drawn first, but the triangles of a face
    //     in their order: a hollow solid needs a face for each wall, or far walls may cover the near ones ---
    virtual void SetColor(const ZelColorType type, float r, float g, float b);
    virtual void GetColor(const ZelColorType type, float& r, float& g, float& b) const;
    virtual float GetCoefficient(const ZelCoefficientType type) const;
    virtual void SetCoefficient(const ZelCoefficientType type, float value);
    void SetMaterialPropertiesActivation(const int on); // whether the colours and coefficients apply
    int GetMaterialPropertiesActivation() const { return m_propertiesActive; }

    // Whether faces hide what lies behind them, and cast shadows. What is made from that for a whole scene is up to
    // date as long as the count stays, which rises with each change of a material that somebody has.
    enum class Cover { OfColor, Opaque, Glass };
    Cover GetCover() const;
    static unsigned GetCoverChangeCount();

    // --- Texture; image and operator are shared, and count their uses as materials do. Faces without texture
    //     coordinates need ZelMappingPlanar or an operator: beside an image it makes those of all that shows the
    //     material, whatever they had ---
    virtual ZelTexturePixelImage* GetTextureImage() const { return m_image; }
    virtual void SetTextureImage(ZelTexturePixelImage* image);
    int GetDimTextureImage() const;               // 0 without an image, 1 for a single line, else 2
    void SetTextureImageComponent(int component); // 0 to 4; only kept
    int GetTextureImageComponent() const { return m_imageComponent; }
    void SetTextureFunction(const ZelTextureFunction function);
    ZelTextureFunction GetTextureFunction() const { return m_function; }
    void SetTextureFilter(const ZelTextureFilter a, const ZelTextureFilter b);
    void GetTextureFilter(ZelTextureFilter& a, ZelTextureFilter& b) const;
    void SetTextureWrapping(const ZelComposanteName component, const ZelTextureWrapping wrapping); // S and T
    ZelTextureWrapping GetTextureWrapping(const ZelComposanteName component) const;
    void AddComposantInTextEnv(int count); // components beyond those of the image; 4 in all
    int GetComposantNumber() const { return GetDimTextureImage() + m_extraComponents; }

    virtual ZelMappingFunction GetMappingFunction() const { return m_mapping; }
    virtual void SetMappingFunction(const ZelMappingFunction mapping);
    virtual ZelMappingOperator* GetMappingOperator() const { return m_operator; }
    // A part in several places has one set of coordinates, from the latest operator; planes suit each place.
    virtual void SetMappingOperator(ZelMappingOperator* mappingOperator);
    ZelMappingOperator* FindMapping() const { return GetTextureImage() ? GetMappingOperator() : nullptr; }
    static ZelMutex& GetMappingLock(); // operators are called on threads, but one at a time
    void MappingChanged();             // it computes them anew; announcements of the operator say so, too
    unsigned int GetMappingChange() const { return m_mappingChange; } // as a zel::TextureMark counts
    // coordinate = a x + b y + c z + d. Those of R and Q are only kept.
    virtual void GetPlanar(const ZelComposanteName component, float& a, float& b, float& c, float& d) const;
    virtual void SetPlanar(const ZelComposanteName component, const float a, const float b, const float c,
                           const float d);

    // What passes and surroundings draw in place of all this, but no solid; lives as long as the process.
    const ZelShaderEffect* GetShaderEffect() const { return m_shaderEffect; }
    void SetShaderEffect(const ZelShaderEffect* effect) { m_shaderEffect = effect; }

    virtual void SendMaterialNotification(ZelMaterialNotificationType type);
    // Hands on what the texture image and the mapping operator announce.
    void AnalysisCB(const char* event, void* publisher, ZelNotification* notification, void* clientData, long id);

private:
    void CopyTextureSettings(const ZelGraphicMaterial& source);
    void StreamTexture(ZelStreamer& streamer);
    void UnStreamTexture(ZelStreamer& streamer);

    std::atomic<int> m_owners = 0;                    // several threads draw what shares it
    std::atomic<Cover> m_knownCover = Cover::OfColor; // at the last change
    int m_propertiesActive = 0;
    float m_colors[4][3] = {{0.7f, 0.7f, 0.7f}, {0.5f, 0.5f, 0.5f}, {0.8f, 0.8f, 0.8f}, {1, 1, 1}};
    float m_coefficients[6] = {1, 1, 1, 0, 0.585938f, 0};

    ZelTexturePixelImage* m_image = nullptr; // with a reference and a subscription, as the operator
    ZelMappingOperator* m_operator = nullptr;
    ZelCallback m_imageCallback = 0, m_operatorCallback = 0;
    std::atomic<unsigned int> m_mappingChange = 1;
    int m_imageComponent = 0;
    int m_extraComponents = 0;
    ZelTextureFunction m_function = ZelTextureModulate;
    ZelTextureFilter m_filterA = ZelTextureLinear, m_filterB = ZelTextureLinearMipmapLinear;
    ZelMappingFunction m_mapping = ZelMappingOwn;
    ZelTextureWrapping m_wrappings[2] = {ZelTextureClamp, ZelTextureClamp};
    float m_planes[4][4] = {{1, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, 0}};
    const ZelShaderEffect* m_shaderEffect = nullptr;
};
