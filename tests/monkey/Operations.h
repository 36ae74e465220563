// All that the monkey can do, each with its weight.
#pragma once

#include <functional>
#include <vector>

class Desktop;

struct Operation {
    const char* name;
    int weight;
    std::function<void()> run;
};
std::vector<Operation> MakeOperations(Desktop& desktop);
std::vector<Operation> MakeLookOperations();
std::vector<Operation> MakeDocumentOperations();
std::vector<Operation> MakeNavigationOperations();
std::vector<Operation> MakeAnalysisOperations();
std::vector<Operation> MakeSheetOperations(Desktop& desktop);
void EndManipulators();
void CloseSheet();
