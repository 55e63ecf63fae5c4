/*
 * Keeps the user's ambiances in a preference repository and finds them again by identifier. An
 * index of identifiers (Name0, Name1 and so on, with their number in Total) lies beside the values
 * of each ambiance, whose root key is the identifier itself. Calls that need the index load it
 * afresh, work on the list in memory and write it back with Save(). An ambiance can be read only
 * while the index lists it. The default ambiance is a single name below a reserved key in the same
 * repository.
 */
#include "environments/StoredAmbiance.h"

#include "environments/AmbianceWriters.h"
#include "system/QRTUnicodeString.h"

#include <algorithm>

namespace QRTInternal {

namespace {

constexpr const char* DefaultKey = "DefaultEnvironment";

/// The identifiers of the user's own ambiances, in the order in which they were kept.
class StoredList
{
public:
    StoredList() : store(QRTSysPreferenceRepository::GetPreferenceRepository("VisInfiniteEnvironment_CustomEnv"))
    {
        unsigned count = 0;
        if (!store || !store->IsPresent("Total", "unsigned int") || store->ReadPreference("Total", &count) != S_OK)
            return;
        QRTString name;
        // The first missing key ends the list, so `names` has no gaps: with Total 3 but no Name1,
        // just Name0 is read.
        for (unsigned i = 0; i < count && store->IsPresent(GetKey(i), "QRTString"); ++i) {
            store->ReadPreference(GetKey(i), &name);
            names.push_back(name);
        }
        // Counts the keys really read, not Total, for Save() to know which ones to delete.
        _storedCount = static_cast<unsigned>(names.size());
    }
    bool Contains(const QRTString& identifier) const
    {
        return std::find(names.begin(), names.end(), identifier) != names.end();
    }
    HRESULT Save()
    {
        const auto count = static_cast<unsigned>(names.size());
        for (unsigned i = 0; i < count; ++i)
            store->WritePreference(GetKey(i), &names[i]);
        // After a removal the later names move up: with 3 loaded and 2 left, Name0 and Name1 are
        // written again and Name2 goes. After an addition this loop doesn't run.
        for (unsigned i = count; i < _storedCount; ++i)
            store->DelPreference(GetKey(i));
        store->WritePreference("Total", &count);
        return store->SaveRepository();
    }

    QRTSysPreferenceRepository* const store; // null: there is nowhere to keep them
    std::vector<QRTString> names;

private:
    static QRTString GetKey(unsigned i) { return QRTString(("Name" + std::to_string(i)).c_str()); }

    unsigned _storedCount = 0;
};

} // namespace

HRESULT StoreAmbiance(const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images,
                      const QRTString& identifier)
{
    StoredList list;
    // StoreValues() writes a "Name" below its root, just as SetDefaultEnv() does, so an ambiance
    // with this identifier would replace the default.
    if (!list.store || identifier == "" || identifier == DefaultKey) // that key tells the default one
        return E_FAIL;
    StoreValues(ambiance, images, *list.store, identifier.ConvertToChar());
    // Storing again under a listed identifier writes over its values and keeps its place in the
    // order.
    if (!list.Contains(identifier))
        list.names.push_back(identifier);
    return SUCCEEDED(list.Save()) ? S_OK : E_FAIL;
}

bool ReadStoredAmbiance(QRTVisInfiniteEnvironment& ambiance, const QRTString& identifier, int& version)
{
    const StoredList list;
    if (!list.store || !list.Contains(identifier))
        return false;
    version = ReadValues(ambiance, *list.store, identifier.ConvertToChar());
    return true;
}

} // namespace QRTInternal

// --- As hosts ask ----------------------------------------------------------------------------------------------------

using namespace QRTInternal;

QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironment::CreateFromSettings(const QRTString& identifier)
{
    if (identifier == "")
        return nullptr;
    // The object has to exist before it can be filled; when nothing is listed, Release() gives it
    // up again. Otherwise the caller receives it.
    auto* const ambiance = new QRTVisInfiniteEnvironment(identifier);
    if (ReadStoredAmbiance(*ambiance, identifier, ambiance->_data.version))
        return ambiance;
    ambiance->Release();
    return nullptr;
}

/// What kept images have: their files.
static QRTVisTexturedBackgroundEnvData GetFiles(const QRTVisBackgroundEnvExtendedData& background)
{
    QRTVisTexturedBackgroundEnvData files;
    for (std::size_t i = 0; i < background.images.size(); ++i)
        if (background.images[i])
            files._textureFiles[i] = background.images[i]->GetPathName();
    return files;
}

HRESULT QRTVisInfiniteEnvironment::SaveToSettings(const QRTString& identifier) const
{
    return StoreAmbiance(
        *this, [this](unsigned i) { return GetFiles(_data.backgrounds[i]); }, identifier);
}

void QRTVisInfiniteEnvironment::DeleteEnvInSettings(const QRTString& identifier)
{
    StoredList list;
    // Erases each match, and saves nothing if there was none.
    if (list.store && std::erase(list.names, identifier) > 0)
        list.Save();
}

void QRTVisInfiniteEnvironment::DeleteAllEnvInSettings()
{
    StoredList list;
    // Save() then deletes each name that was read and writes a Total of 0.
    list.names.clear();
    if (list.store)
        list.Save();
}

HRESULT QRTVisInfiniteEnvironment::GetCustomEnvNameFromSettings(unsigned i, QRTString& identifier, QRTString& infoName)
{
    const StoredList list;
    // Without a store the list is empty and every index fails here, so the store isn't null below.
    if (i >= list.names.size())
        return E_FAIL;
    identifier = list.names[i];
    infoName = AmbianceStoreReader(*list.store, identifier.ConvertToChar()).Get("Name", QRTString());
    return S_OK;
}

void QRTVisInfiniteEnvironment::GetDefaultEnv(QRTString& name)
{
    // Without a store `name` stays as it was; with one, "DarkBlue" answers as long as no default
    // was set.
    if (const StoredList list; list.store)
        name = AmbianceStoreReader(*list.store, DefaultKey).Get("Name", QRTString("DarkBlue"));
}

void QRTVisInfiniteEnvironment::SetDefaultEnv(const QRTString& name)
{
    const StoredList list;
    if (!list.store || name == "")
        return;
    AmbianceStoreWriter(*list.store, DefaultKey).Write("Name", name);
    list.store->SaveRepository();
}

void QRTVisInfiniteEnvironment::DumpCCode(QRTUnicodeString& text) const
{
    text = QRTUnicodeString(
        WriteAmbianceAsSource(*this, [this](unsigned i) { return GetFiles(_data.backgrounds[i]); }).c_str());
}
