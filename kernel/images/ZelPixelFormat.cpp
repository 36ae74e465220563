#include "kernel/images/ZelPixelFormat.h"

#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelFiles.h"

#include <fstream>
#include <string>

namespace {
constexpr char configuration[] = "ImageFilters.cfg", builtIn[] = "DEFAULT";

constexpr struct {
    const char *key, *readWrite, *extension, *comment;
} builtInFormats[] = {
    {"BMP", "R", "bmp", "Windows Bitmap"},
    {"JPEG", "R", "jpg", "JPEG"},
    {"PICTURE", "R", "picture", "Morva Picture"},
    {"RGB", "R", "rgb", "Silicon Graphics Files"},
    {"TIFF", "R", "tif", "Tagged Image File Format"},
    {"PNG", "R", "png", "Portable Network Graphics"},
    {"BMP", "W", "bmp", "Windows Bitmap"},
    {"CALS", "W", "cals", "CALS Group 4"},
    {"IFF", "W", "iff", "Amiga IFF"},
    {"IOCA", "W", "ioca", "Image Object Content Architecture"},
    {"JPEG_FAIR", "W", "jpg", "JPEG Fair Quality"},
    {"JPEG", "W", "jpg", "JPEG Medium Quality"},
    {"JPEG_HIGH", "W", "jpg", "JPEG High Quality"},
    {"PCX", "W", "pcx", "Zsoft Paintbrush"},
    {"PICT", "W", "pic", "Apple Macintosh File Format"},
    {"PNG", "W", "png", "Portable Network Graphics"},
    {"PSD", "W", "psd", "Adobe Photoshop Format"},
    {"RAST", "W", "ras", "Sun Raster File"},
    {"RGB", "W", "rgb", "Silicon Graphics Files"},
    {"HPRTL", "W", "rtl", "HP/RTL"},
    {"TGA", "W", "tga", "Truevision Targa"},
    {"TIFF", "W", "tif", "TIFF True Color"},
    {"TIFFTCPB", "W", "tif", "TIFF True Color Packbits"},
    {"TIFFINDEX", "W", "tif", "TIFF Indexed"},
    {"TIFFPB", "W", "tif", "TIFF Indexed Packbits"},
    {"TIFFGREY", "W", "tif", "TIFF Grey Scale Packbits"},
    {"TIFFBWPB", "W", "tif", "TIFF BW Packbits"},
    {"TIFFG4", "W", "tif", "TIFF CCITT Group 4"},
    {"XPM", "W", "xpm", "X-Window Pixmap"},
    {"XWD", "W", "xwd", "X-Window Dump"},
};
}

ZelPixelFormat& ZelPixelFormat::GetInstance()
{
    static ZelPixelFormat formats(nullptr);
    return formats;
}

void ZelPixelFormat::Append(const ZelString (&row)[ListCount])
{
    for (int i = 0; i < ListCount; ++i) m_lists[i].Append(new ZelString(row[i]));
}

// Lines of six fields between colons; an empty field in the middle is one blank, a missing one is empty.
void ZelPixelFormat::ReadFile(const char* path)
{
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        ZelString row[ListCount];
        size_t at = 0;
        for (int i = 0; i < ListCount && at <= line.size(); ++i) {
            const size_t end = std::min(line.find(':', at), line.size());
            const bool isInside = i > 0 && end < line.size();
            row[i] = end > at ? line.substr(at, end - at).c_str() : isInside ? " " : "";
            at = end + 1;
        }
        if (!row[Keys].IsEmpty() && !row[ReadWrite].IsEmpty()) Append(row);
    }
}

void ZelPixelFormat::CreateFormatList(const char* folder)
{
    const std::lock_guard lock(m_mutex);
    if (m_lists[Keys].Size()) return;
    ZelString path;
    if (folder)
        path = ZelMakePath(folder, configuration);
    else
        ZelGetFilePathFromOfficialVariable("ZelUserSettingPath", configuration, path);
    if (!path.IsEmpty()) ReadFile(path);
    for (const auto& format : builtInFormats)
        Append({format.key, format.readWrite, format.extension, builtIn, "", format.comment});
}

void ZelPixelFormat::DeleteFormatList()
{
    const std::lock_guard lock(m_mutex);
    for (ZelListPtrZelString& list : m_lists) {
        for (int i = 1; i <= list.Size(); ++i) delete list[i];
        list.RemoveAll();
    }
}

void ZelPixelFormat::ReloadAllList(const char* folder)
{
    const std::lock_guard lock(m_mutex);
    DeleteFormatList();
    CreateFormatList(folder);
}

int ZelPixelFormat::Find(const ZelString& key, const ZelString& readWrite) const
{
    const std::lock_guard lock(m_mutex);
    for (int i = 1; i <= m_lists[Keys].Size(); ++i)
        if (*m_lists[Keys][i] == key && *m_lists[ReadWrite][i] == readWrite) return i;
    return 0;
}

ZelPixelFormat::Service ZelPixelFormat::GetService(const ZelString& key, const ZelString& readWrite) const
{
    const std::lock_guard lock(m_mutex);
    const int position = Find(key, readWrite);
    if (!position) return Nobody;
    return *m_lists[Filters][position] == builtIn ? BuiltIn : Foreign;
}

// --- The lists of images ---

const ZelListPtrZelString* ZelPixelImage::GetFileFormatList()
{
    return ZelPixelFormat::GetInstance().GetList(ZelPixelFormat::Keys);
}
const ZelListPtrZelString* ZelPixelImage::GetFileRWList()
{
    return ZelPixelFormat::GetInstance().GetList(ZelPixelFormat::ReadWrite);
}
const ZelListPtrZelString* ZelPixelImage::GetFileExtensionList()
{
    return ZelPixelFormat::GetInstance().GetList(ZelPixelFormat::Extensions);
}
const ZelListPtrZelString* ZelPixelImage::GetFileOptionsList()
{
    return ZelPixelFormat::GetInstance().GetList(ZelPixelFormat::Options);
}
const ZelListPtrZelString* ZelPixelImage::GetFileCommentList()
{
    return ZelPixelFormat::GetInstance().GetList(ZelPixelFormat::Comments);
}

void ZelPixelImage::UpdateAllList() { ZelPixelFormat::GetInstance().ReloadAllList(nullptr); }

void ZelPixelImage::GetFileFormatProperties(const ZelString& format, const ZelString& readWrite, ZelString** extension,
                                            ZelString** filter, ZelString** options, ZelString** comment)
{
    const ZelPixelFormat& formats = ZelPixelFormat::GetInstance();
    const int position = formats.Find(format, readWrite);
    if (!position) return;
    if (extension) *extension = (*formats.GetList(ZelPixelFormat::Extensions))[position];
    if (filter) *filter = (*formats.GetList(ZelPixelFormat::Filters))[position];
    if (options) *options = (*formats.GetList(ZelPixelFormat::Options))[position];
    if (comment) *comment = (*formats.GetList(ZelPixelFormat::Comments))[position];
}
