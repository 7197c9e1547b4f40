/*
 * Builds the table of this program's own texts from JSON that is linked in; a corrupt table gives
 * an empty provider, not a null pointer.
 */
#include "core/localisation/own_originals.h"

#include "core/localisation/original_provider.h"

#include <QJsonDocument>

extern const char own_originals_json[]; // written by collect_originals

std::shared_ptr<const TNakedOriginalProvider> load_own_originals()
{
    const auto originals = std::make_shared<TNakedOriginalProvider>();
    originals->load_originals_json(QJsonDocument::fromJson(own_originals_json).object());
    return originals;
}
