#pragma once

#include "platform/storage/StorageTree.h"
#include "platform/storage/ZelStorage.h"

namespace zel {
// One storage of a tree, the root or one below it.
class StoredStorage final : public ZelStorage {
public:
    StoredStorage(std::shared_ptr<StorageTree> tree, int64_t element, int depth, std::string name)
        : m_tree(std::move(tree)), m_element(element), m_depth(depth), m_name(std::move(name))
    {
    }

    HRESULT OpenStorage(const unsigned short* name, int mode, ZelStorage*& out) override;
    HRESULT OpenStream(const unsigned short* name, int mode, ZelStream*& out) override;
    int EnumElements(tagSTATSTG& record, int first) override;
    HRESULT Stat(tagSTATSTG& record, int flag = 0) override;
    HRESULT Commit() override;
    HRESULT Close(int = 0) override;

private:
    template<class Operation> HRESULT Try(Operation&& operation); // spoils the tree when memory is short
    HRESULT FindOrCreate(const unsigned short* name, int mode, StorageTree::Type type, int64_t& element);

    const std::shared_ptr<StorageTree> m_tree;
    const int64_t m_element;
    const int m_depth; // 0 for the root
    const std::string m_name;
    std::vector<StorageTree::Element> m_listed; // taken by the first call, since callers open elements in between
    size_t m_next = 0;
};
}
