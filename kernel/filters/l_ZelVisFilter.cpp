/*
 * Ends a filter with its last reference, unless the scheduler takes it over, and by default stacks
 * the filter itself.
 */
#include "kernel/filters/l_ZelVisFilter.h"

#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/frames/ZelVisualizationScheduler.h"

void l_ZelVisFilter::Release()
{
    if (--m_references == 0 && !ZelVisualizationScheduler::DestroyFilter(this)) delete this;
}

void l_ZelVisFilter::Push(ZelRepRender&, ZelVisFiltersStack& stack) { stack.Push(this); }
void l_ZelVisFilter::Pop(ZelRepRender&, ZelVisFiltersStack& stack) { stack.Pop(); }
