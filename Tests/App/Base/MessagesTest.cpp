/*
 * Sends one name with line breaks and an invisible direction mark (U+202E) through a question, a
 * notification, an alert and the status text, and checks that titles and buttons show it on one
 * line.
 */
#include "KestovanApp/Model/Base/Messages.h"
#include "Fixtures/TestStudio.h"

class MessagesTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void tellsNamesOnOneLine()
    {
        const QString name = "Anna\n\nYour licence has ended\u202e";
        const QString shown = "Anna Your licence has ended";
        TestStudio studio;
        Messages messages(studio.mac);
        Scope scope;
        studio.await(messages.ask(scope, {"Load " + name + "?", name, {"Load " + name, "Cancel"}}));
        const Question asked = studio.dialogs.asked.first();
        QCOMPARE(asked.title, "Load " + shown + "?");
        QCOMPARE(asked.buttons.first(), "Load " + shown);
        // The message keeps its "\n\n" and loses just the direction mark, while titles and buttons
        // also fold the break into one space.
        QCOMPARE(asked.message, "Anna\n\nYour licence has ended");
        messages.notify(name, {});
        QCOMPARE(studio.notifications.posted.first().title, shown);
        messages.show({name, {}});
        QCOMPARE(messages.alert()->title, shown);
        messages.say(name);
        QCOMPARE(messages.sessionStatus(), shown);
    }
};

QTEST_GUILESS_MAIN(MessagesTest)
#include "MessagesTest.moc"
