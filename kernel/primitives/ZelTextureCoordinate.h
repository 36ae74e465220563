#pragma once

#include <memory>
#include <vector>

class ZelMappingOperator;

// The texture coordinates of one mesh, an array for each mapping operator that made some. To drop those that nobody
// uses any more: reset all flags, flag what is in use, remove the rest.
class ZelTextureCoordinate {
public:
    void AddCoordinates(float* coordinates, int dimension, const ZelMappingOperator& mapping); // from operator new
    void GetCoordinates(const ZelMappingOperator& mapping, float*& coordinates, int& dimension) const; // or null and 0
    void RemoveCoordinates(const ZelMappingOperator& mapping);

    void ResetAllFlags();
    void FlagCoordinates(const ZelMappingOperator& mapping);
    void RemoveAllUnflaggedCoordinates();

private:
    struct Free {
        void operator()(float* array) const { ::operator delete(array); }
    };
    struct Entry {
        const ZelMappingOperator* mapping; // never followed
        std::unique_ptr<float, Free> coordinates;
        int dimension;
        bool isUsed;
    };
    std::vector<Entry>::iterator Find(const ZelMappingOperator& mapping);

    std::vector<Entry> m_entries;
};
