#include "platform/framework/ZelCallbackManager.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

// A subscription hangs in the chain of its event and in that of its subscriber: it leaves both at once, however many
// others there are.
struct ZelCallbackManager::Table {
    struct Subscription;
    struct Links {
        Subscription* previous = nullptr;
        Subscription* next = nullptr;
    };
    struct Chain {
        Subscription* first = nullptr;
        Subscription* last = nullptr;
        int count = 0;
    };
    struct Call {
        ZelCallbackFunction function;
        void* clientData;
    };
    struct Subscription {
        ZelCallback id;
        Call call;
        const ZelBaseUnknown* publisher;
        const ZelBaseUnknown* subscriber;
        Channel* channel;
        Links inChannel = {}, ofSubscriber = {};
    };
    struct Party { // an object that subscribes, publishes or both
        Chain subscriptions = {};
        ZelCallbackManager* manager = nullptr; // its default one
    };

    static Table& Get()
    {
        static Table* const table = new Table;
        return *table;
    }

    template<Links Subscription::*links> static void Append(Chain& chain, Subscription& item)
    {
        (item.*links).previous = chain.last;
        (chain.last ? (chain.last->*links).next : chain.first) = &item;
        chain.last = &item;
        ++chain.count;
    }
    template<Links Subscription::*links> static void Unlink(Chain& chain, Subscription& item)
    {
        const auto [previous, next] = item.*links;
        (previous ? (previous->*links).next : chain.first) = next;
        (next ? (next->*links).previous : chain.last) = previous;
        --chain.count;
    }

    ZelCallback Add(ZelCallbackManager& manager, const char* event, const Call& call, const ZelBaseUnknown* publisher,
                    ZelBaseUnknown* subscriber);
    void Remove(Subscription& subscription);
    template<Links Subscription::*links, class Test> void RemoveFrom(const Chain& chain, Test test)
    {
        for (Subscription* next = chain.first; next;) {
            Subscription& current = *std::exchange(next, (next->*links).next);
            if (test(current)) Remove(current);
        }
    }
    // Those of one subscriber that the test accepts. If there is a manager, all of them are among its own.
    template<class Test> void RemoveOf(const ZelBaseUnknown* subscriber, const ZelCallbackManager* manager, Test test);

    std::mutex mutex; // never held while a callback runs or an object ends
    ZelCallback lastId = 0;
    std::unordered_map<ZelCallback, Subscription> subscriptions;
    std::unordered_map<const ZelBaseUnknown*, Party> parties;
    // Not, or not only, through their default manager. They stay, as subscribers may leave a publisher after its end.
    std::unordered_set<const ZelBaseUnknown*> heardElsewhere;
};

struct ZelCallbackManager::Channel {
    ZelCallbackManager* manager;
    std::string event;
    Channel* next;
    Table::Chain subscriptions = {}; // the oldest first

    static Channel* Find(ZelCallbackManager& manager, std::string_view event)
    {
        Channel* channel = manager.m_channels;
        while (channel && channel->event != event) channel = channel->next;
        return channel;
    }
};

// One event on its way. It keeps the manager alive, and learns of the end of one that lives inside another object.
// It needs no memory: objects tell of their end even when there is none left.
class ZelCallbackManager::Dispatch {
public:
    Dispatch(ZelCallbackManager& manager, const Channel& channel) // table locked
        : m_manager(&manager), m_next(manager.m_running), m_hearer(channel.subscriptions.first),
          m_last(channel.subscriptions.last->id)
    {
        manager.AddRef();
        manager.m_running = this;
    }
    ~Dispatch()
    {
        {
            std::scoped_lock lock(Table::Get().mutex);
            if (!m_manager) return;
            Dispatch** link = &m_manager->m_running;
            while (*link != this) link = &(*link)->m_next;
            *link = m_next;
        }
        m_manager->Release();
    }
    Dispatch(const Dispatch&) = delete;
    Dispatch& operator=(const Dispatch&) = delete;

    // Who hears the event next. Who subscribes meanwhile doesn't.
    const Table::Subscription* Next() // table locked
    {
        if (IsOver() || !m_hearer || m_hearer->id > m_last) return nullptr;
        return std::exchange(m_hearer, m_hearer->inChannel.next);
    }
    static void Skip(const Table::Subscription& gone) // table locked
    {
        for (Dispatch* running = gone.channel->manager->m_running; running; running = running->m_next)
            if (running->m_hearer == &gone) running->m_hearer = gone.inChannel.next;
    }
    static void Cut(ZelCallbackManager& manager) // table locked
    {
        for (Dispatch* running = manager.m_running; running; running = running->m_next) running->m_manager = nullptr;
    }

private:
    // When nobody but running events holds the manager, its owner has died, and with it what the callbacks expect.
    bool IsOver() const
    {
        if (!m_manager) return true;
        int32_t running = 0;
        for (const Dispatch* other = m_manager->m_running; other; other = other->m_next) ++running;
        return m_manager->m_references <= running;
    }

    ZelCallbackManager* m_manager;
    Dispatch* m_next;
    const Table::Subscription* m_hearer;
    const ZelCallback m_last;
};

ZelCallback ZelCallbackManager::Table::Add(ZelCallbackManager& manager, const char* event, const Call& call,
                                           const ZelBaseUnknown* publisher, ZelBaseUnknown* subscriber)
{
    std::scoped_lock lock(mutex);
    Channel* channel = Channel::Find(manager, event);
    if (!channel) manager.m_channels = channel = new Channel{&manager, event, manager.m_channels};

    // All memory first, then the links: who has no chain of its own would still be called after its end.
    Party* const party = subscriber ? &parties[subscriber] : nullptr;
    if (party) Watch(subscriber);
    const auto source = parties.find(publisher);
    if (source == parties.end() || source->second.manager != &manager) heardElsewhere.insert(publisher);
    const ZelCallback id = ++lastId;
    Subscription& added =
        subscriptions.try_emplace(id, Subscription{id, call, publisher, subscriber, channel}).first->second;
    Append<&Subscription::inChannel>(channel->subscriptions, added);
    if (party) Append<&Subscription::ofSubscriber>(party->subscriptions, added);
    return id;
}

void ZelCallbackManager::Table::Remove(Subscription& subscription)
{
    Dispatch::Skip(subscription);
    Unlink<&Subscription::inChannel>(subscription.channel->subscriptions, subscription);
    if (subscription.subscriber)
        Unlink<&Subscription::ofSubscriber>(parties.at(subscription.subscriber).subscriptions, subscription);
    subscriptions.erase(subscription.id);
}

template<class Test>
void ZelCallbackManager::Table::RemoveOf(const ZelBaseUnknown* subscriber, const ZelCallbackManager* manager, Test test)
{
    const auto party = parties.find(subscriber);
    if (party == parties.end()) return;

    // Most objects are heard by few, but one subscriber may hear very many of them.
    const Chain& own = party->second.subscriptions;
    const Channel* const first = manager ? manager->m_channels.load() : nullptr;
    int heard = 0;
    for (const Channel* channel = first; channel; channel = channel->next) heard += channel->subscriptions.count;
    if (!manager || heard > own.count) return RemoveFrom<&Subscription::ofSubscriber>(own, test);
    for (const Channel* channel = first; channel; channel = channel->next)
        RemoveFrom<&Subscription::inChannel>(channel->subscriptions, [&](const Subscription& item) {
            return item.subscriber == subscriber && test(item);
        });
}

ZelCallbackManager::~ZelCallbackManager()
{
    Table& table = Table::Get();
    std::scoped_lock lock(table.mutex);
    Dispatch::Cut(*this);
    for (Channel* channel = m_channels; channel;) {
        while (channel->subscriptions.first) table.Remove(*channel->subscriptions.first);
        delete std::exchange(channel, channel->next);
    }
}

void ZelCallbackManager::DispatchCallbacks(const char* event, ZelNotification* notification, void* data)
{
    if (!event || !m_channels) return;
    Table& table = Table::Get();
    std::unique_lock lock(table.mutex);
    const Channel* channel = Channel::Find(*this, event);
    if (!channel || !channel->subscriptions.first) return;

    Dispatch dispatch(*this, *channel);
    lock.unlock();

    for (;;) {
        std::optional<Table::Subscription> next;
        {
            std::scoped_lock look(table.mutex);
            const Table::Subscription* const subscription = dispatch.Next();
            if (!subscription) return;
            next = *subscription;
        }
        next->call.function(event, data, notification, next->call.clientData, next->id);
    }
}

void ZelCallbackManager::RemoveSubscriberCallbacks(const ZelBaseUnknown* subscriber)
{
    Table& table = Table::Get();
    std::scoped_lock lock(table.mutex);
    table.RemoveOf(subscriber, this, [this](const auto& item) { return item.channel->manager == this; });
}

void ZelCallbackManager::Forget(ZelBaseUnknown* object)
{
    ZelRef<ZelCallbackManager> manager; // ends after the lock
    Table& table = Table::Get();
    std::scoped_lock lock(table.mutex);
    const auto party = table.parties.find(object);
    if (party == table.parties.end()) return;
    while (party->second.subscriptions.first) table.Remove(*party->second.subscriptions.first);
    manager = ZelRef<ZelCallbackManager>::Take(party->second.manager);
    table.parties.erase(party);
}

ZelCallbackManager* GetDefaultCallbackManager(ZelBaseUnknown* publisher)
{
    if (!publisher) return nullptr;
    auto& table = ZelCallbackManager::Table::Get();
    std::scoped_lock lock(table.mutex);
    ZelCallbackManager*& manager = table.parties[publisher].manager;
    ZelCallbackManager::Watch(publisher);
    if (!manager && dynamic_cast<ZelCallbackManager*>(publisher)) table.heardElsewhere.insert(publisher);
    if (!manager) manager = new ZelCallbackManager(publisher);
    return manager;
}

ZelCallback ZelSubscribe(ZelBaseUnknown* subscriber, ZelBaseUnknown* publisher, const char* event,
                         ZelCallbackFunction function, void* clientData)
{
    if (!publisher || !event) return 0;
    ZelBaseUnknown* sender = publisher->GetImpl();
    auto* known = dynamic_cast<ZelEventSubscriber*>(sender);
    ZelCallbackManager* manager = known ? known->GetCallbackManager() : GetDefaultCallbackManager(sender);
    if (!manager) return 0;
    return ZelCallbackManager::Table::Get().Add(*manager, event, {function, clientData}, publisher, subscriber);
}

void ZelUnsubscribe(ZelCallback id)
{
    auto& table = ZelCallbackManager::Table::Get();
    std::scoped_lock lock(table.mutex);
    if (auto found = table.subscriptions.find(id); found != table.subscriptions.end()) table.Remove(found->second);
}

void ZelEventSubscriber::RemoveCallbacksOn(ZelBaseUnknown* publisher, const char* event, void* clientData)
{
    if (!event) return;
    // The publisher may be dead already: only its address is compared.
    auto& table = ZelCallbackManager::Table::Get();
    std::scoped_lock lock(table.mutex);
    const auto party = table.parties.find(publisher);
    const bool isSure = party != table.parties.end() && !table.heardElsewhere.contains(publisher);
    table.RemoveOf(this, isSure ? party->second.manager : nullptr, [=](const auto& item) {
        return (item.publisher == publisher || item.channel->manager == publisher) && item.channel->event == event &&
               item.call.clientData == clientData;
    });
}
