/*
 * Shows the help pages from the package's Help folder in a text browser. showPage and follow
 * choose between a page here and the web browser, and setSource then makes Qt call loadResource
 * for the page and whatever it refers to.
 */
#include "KestovanApp/Features/Help/HelpWindow.h"

#include "KestovanApp/Features/Help/HelpLinks.h"
#include "KestovanApp/Layout/Theme.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/PackageResources.h"

HelpWindow::HelpWindow(AppModel &model) : m_model(model)
{
    setWindowTitle(AppName(model.mac).display() + " Help");
    setMinimumSize(640, 500);
    resize(820, 760);
    setFrameShape(NoFrame);
    // Stops QTextBrowser from opening links itself; anchorClicked still comes, and follow decides.
    setOpenLinks(false);
    setFocus(); // else the keys scroll only once it was clicked
    document()->setDocumentMargin(2 * Theme::margin);
    connect(this, &QTextBrowser::anchorClicked, this, [this](const QUrl &link) { follow(link); });
}

void HelpWindow::showPage(const QString &page)
{
    const QString name = page.isEmpty() ? QString("start") : page.section(u'#', 0, 0);
    if (!PackageResources::path(m_model.mac, "Help/" + name + ".html")) {
        m_model.mac.workspace.openUrl(HelpLinks::site + u'/' + page);
        return;
    }
    QUrl url(name + ".html");
    if (page.contains(u'#')) url.setFragment(page.section(u'#', 1));
    // Asking for the page that is already open leaves it where it was scrolled to.
    if (source() != url) setSource(url);
}

void HelpWindow::follow(const QUrl &link)
{
    if (link.isRelative())
        setSource(source().resolved(link));
    else
        m_model.mac.workspace.openUrl(link.toString());
}

// Only from the folder of the pages.
QVariant HelpWindow::loadResource(int, const QUrl &name)
{
    const QString file = name.path();
    // Only plain file names pass: "../start.html" is refused for its slash.
    if (file.contains(u'/')) return {};
    const auto path = PackageResources::path(m_model.mac, "Help/" + file);
    if (!path) return {};
    try {
        const QByteArray bytes = m_model.mac.files.read(*path, 16 << 20);
        return file.endsWith(".html") ? QVariant(QString::fromUtf8(bytes)) : QVariant(bytes);
    } catch (const FileError &) {
        return {};
    }
}
