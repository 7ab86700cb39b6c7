/*
 * Answers the two queries with empty values, so callers see no differences from EuControl and
 * nothing to undo. The other methods go straight to notBuilt() and use neither the library nor
 * their arguments.
 */
#include "KestovanApp/Model/Surfaces.h"

#include "KestovanApp/Model/NotBuilt.h"

Surfaces::Surfaces(Common &common, Library &library) : m_common(common), m_library(library) {}

QList<EuControl::Change> Surfaces::changes(const Profile &) const
{
    return {};
}

QCoro::Task<Outcome> Surfaces::loadEuControl(Profile, std::optional<QSet<QString>>)
{
    notBuilt();
    // The co_return makes this body a coroutine, so notBuilt() is called inside the task and not
    // by a plain function.
    co_return {};
}

QCoro::Task<Outcome> Surfaces::undoEuControlLoad()
{
    notBuilt();
    co_return {};
}

bool Surfaces::canUndo() const
{
    return {};
}

void Surfaces::forgetUndo()
{
    notBuilt();
}

Saved Surfaces::saveEuControl(const StoredProfile &)
{
    notBuilt();
}

Saved Surfaces::addS6Layouts(const StoredProfile &, const QList<PortableLayout> &, bool)
{
    notBuilt();
}

Saved Surfaces::removeS6Layout(const StoredProfile &, const QString &)
{
    notBuilt();
}

Saved Surfaces::addKnobMaps(const StoredProfile &, const QList<KnobMap> &)
{
    notBuilt();
}

Saved Surfaces::removeKnobMap(const StoredProfile &, const KnobMap &)
{
    notBuilt();
}

QCoro::Task<Outcome> Surfaces::sendKnobMapsToEuControl(QList<KnobMap>)
{
    notBuilt();
    co_return {};
}
