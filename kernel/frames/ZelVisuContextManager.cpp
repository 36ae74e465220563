/*
 * Forwards texture creation to the factory that the driver gave at construction, and answers null
 * for each request when it gave none.
 */
#include "kernel/frames/ZelVisuContextManager.h"

#include "kernel/frames/ZelVisuContextFactory.h"
#include "kernel/supports/ZelDriverGateway.h"

ZelVisuContextManager::ZelVisuContextManager() : m_factory(DriverCreateVisuContextFactory()) {}
ZelVisuContextManager::~ZelVisuContextManager() = default;

ZelVisuTexture* ZelVisuContextManager::CreateVisuTexture(int width, int height, ZelTextureFormat format)
{
    return m_factory ? m_factory->CreateVisuTexture(width, height, format) : nullptr;
}
