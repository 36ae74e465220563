#include "kernel/streaming/ZelVizWQSDocument.h"

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "platform/framework/ZelTie.h"
#include "platform/storage/ZelStorage.h"

#include <algorithm>

// --- Paths ---

ZelWQSContainerPath ZelWQSContainerPath::ParsePath(const ZelUnicodeString& text, const ZelUnicodeString& separator)
{
    ZelWQSContainerPath path;
    const int length = text.GetLengthInChar(), step = separator.GetLengthInChar();
    int start = 0;
    for (int at; step > 0 && (at = text.SearchSubString(separator, start)) >= 0; start = at + step)
        if (at > 0) path.AppendContainer(text.SubString(start, at - start));
    if (start < length) path.AppendContainer(text.SubString(start, length - start));
    return path;
}

void ZelWQSContainerPath::InsertContainer(const ZelUnicodeString& name, int position)
{
    m_names.InsertAt(std::clamp(position, 0, m_names.Size()) + 1, name);
}

ZelUnicodeString ZelWQSContainerPath::operator[](int position) const
{
    return position >= 0 && position < m_names.Size() ? m_names[position + 1] : ZelUnicodeString();
}

// --- Documents ---

namespace {
class TIEZelIWQSDocumentZelVizWQSDocument final : public ZelTie<ZelIWQSDocument, ZelVizWQSDocument> {
public:
    using ZelTie::ZelTie;
    ZelWQSContainer* GetWQSContainer(const ZelUnicodeString& name, int flag) override
    {
        return m_target->GetWQSContainer(name, flag);
    }
    ZelWQSContainer* GetWQSContainer(const ZelWQSContainerPath& path, int flag) override
    {
        return m_target->GetWQSContainer(path, flag);
    }
};
const ZelFillDictionary s_document(ZelVizWQSDocument::MetaObject(), ZelIWQSDocument::MetaObject(),
                                   ZelMakeTie<TIEZelIWQSDocumentZelVizWQSDocument>);
}

ZelVizWQSDocument::ZelVizWQSDocument(const char* fileName)
{
    ZelILockBytes2* bytes = nullptr;
    if (fileName) ZelCreateFileILockBytes2(ZelUnicodeString(fileName).ConvertToUCChar(), bytes);
    m_bytes = ZelRef<ZelILockBytes2>::Take(bytes);
}

ZelVizWQSDocument::ZelVizWQSDocument(ZelILockBytes2* bytes) : m_bytes(ZelRef<ZelILockBytes2>::Share(bytes)) {}

ZelVizWQSDocument::~ZelVizWQSDocument() = default;

ZelRep* ZelVizWQSDocument::GiveRep()
{
    if (!m_bag) {
        ZelRep* rep = ZelReadWqs(m_bytes.Get());
        if (!rep) return nullptr;
        m_bag.reset(new Zel3DBagRep);
        m_bag->AddChild(*rep);
    }
    return (*m_bag->GetChildren())[0];
}

ZelWQSContainer* ZelVizWQSDocument::GetWQSContainer(const ZelUnicodeString& name, int flag)
{
    ZelWQSContainerPath path;
    path.AppendContainer(name);
    return GetWQSContainer(path, flag);
}

ZelWQSContainer* ZelVizWQSDocument::GetWQSContainer(const ZelWQSContainerPath& path, int)
{
    ZelStorage* storage = nullptr;
    if (!m_bytes || m_bytes->Open() < 0) return nullptr;
    std::unique_ptr<ZelWQSContainer> found;
    if (ZelStorage::OpenRootStg(m_bytes.Get(), 0, storage, 3) >= 0 && storage) {
        ZelWQSContainer main(ZelWqsMain, storage, ZelWQSContainer::Read | ZelWQSContainer::Memory);
        ZelWQSContainer *above = &main, *container = main.GetChildContainer(ZelWqsApplicative);
        for (int i = 0; container && i < path.GetCount(); ++i) {
            above = container;
            container = above->GetChildContainer(path[i].ConvertToChar());
        }
        if (container && container->MakeStandalone(1) >= 0) found = above->TakeOut(container);
    }
    m_bytes->Close();
    return found.release();
}
