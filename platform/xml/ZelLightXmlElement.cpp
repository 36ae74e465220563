/*
 * Elements are handles to a content that copies share until one of them is changed. Getters go
 * through Read, which lends a common empty content to an element without one; setters go through
 * Change, which first gives the element a content of its own if it has none or if another handle
 * holds the same. So copying an element copies a pointer, and a change shows in that one handle
 * only.
 */
#include "platform/xml/ZelLightXmlContent.h"

ZelLightXmlElementItf::ZelLightXmlElementItf() = default;
ZelLightXmlElementItf::~ZelLightXmlElementItf() = default;
ZelLightXmlElementItf::ZelLightXmlElementItf(const ZelLightXmlElementItf&) = default;
ZelLightXmlElementItf& ZelLightXmlElementItf::operator=(const ZelLightXmlElementItf&) = default;

const ZelLightXmlElementItf::Content& ZelLightXmlElementItf::Read() const
{
    // Made once and never deleted, so the reference holds even while static objects are destroyed
    // at exit.
    static const Content* const nothing = new Content;
    return m_content ? *m_content : *nothing;
}

ZelLightXmlElementItf::Content& ZelLightXmlElementItf::Change()
{
    // Only this level is duplicated: the children copied with it are handles again and stay shared
    // until they are changed themselves.
    if (!m_content || m_content.use_count() > 1) m_content = std::make_shared<Content>(Read());
    return *m_content;
}

ZelUnicodeString ZelLightXmlElementItf::GetName() const { return Read().name; }
void ZelLightXmlElementItf::SetName(const ZelUnicodeString& name) { Change().name = name; }
ZelUnicodeString ZelLightXmlElementItf::GetText() const { return Read().text; }
void ZelLightXmlElementItf::SetText(const ZelUnicodeString& text) { Change().text = text; }

ZelUnicodeString ZelLightXmlElementItf::GetAttributeValue(const ZelUnicodeString& name) const
{
    for (const auto& attribute : Read().attributes)
        if (attribute.name == name) return attribute.value;
    return {};
}

void ZelLightXmlElementItf::SetAttributeValue(const ZelUnicodeString& name, const ZelUnicodeString& value)
{
    // Change comes before the search, so that the attribute found lies in the content that may be
    // written to.
    auto& attributes = Change().attributes;
    for (auto& attribute : attributes)
        if (attribute.name == name) {
            attribute.value = value;
            return;
        }
    attributes.push_back({name, value});
}

int ZelLightXmlElementItf::AddChild(const ZelLightXmlElementItf& child)
{
    // If the child is this element, the copy makes a second owner, so Change duplicates the
    // content and no cycle arises.
    ZelLightXmlElementItf copy(child); // before the change: an element may be added to itself
    Change().children.push_back(std::move(copy));
    return 1;
}

size_t ZelLightXmlElementItf::GetChildCount() const { return Read().children.size(); }

const ZelLightXmlElementItf& ZelLightXmlElementItf::GetChild(size_t index) const
{
    static const ZelLightXmlElementItf* const nothing = new ZelLightXmlElementItf;
    const auto& children = Read().children;
    // The reference lies in the vector of children, which a later AddChild may move.
    return index < children.size() ? children[index] : *nothing;
}
