// How long the program takes to know 3,000 modules: from its cache, and from their definition files. Beside it, the
// time that SQLite takes to read the same index, and the time of parsing alone.

#include "../tests/PreferencesEnvironment.h"
#include "kxErrorOutput.h"
#include "ORVAODLParser.h"

#include <algorithm>
#include <cstdio>
#include <QApplication>
#include <QElapsedTimer>
#include <sqlite3.h>

namespace {

// Generates module definition files in a test environment and prints how long the module database
// needs to take them in, with the module cache off and on. Each comparison goes through
// bestInTurns, which empties the holders outside the clock and keeps the shortest run of either
// side. The SQLite index is written from the modules that the database holds at that moment, so a
// scan has to come first. The last part times a whole reload and the making of the documentation.
constexpr int moduleCount = 3000;

// Only the number differs between modules: in the name, comment, example network, deprecated name
// and library. The library repeats after 40, so with 3,000 modules each library is named by 75 of
// them.
QByteArray definition(int i)
{
    const QByteArray n = QByteArray::number(i);
    QByteArray text = "KXModule Module" + n + R"( {
  genre = Filter
  author = "Jane Doe, John Smith"
  comment = "Smooths an image along the edges of its structures, number )" +
                      n + R"("
  keywords = "smooth, edge, diffusion, filter, noise"
  seeAlso = "Module1 Module2 Module3"
  DLL = Library)" + QByteArray::number(i % 40) +
                      R"(
  exampleNetwork = $(LOCAL)/networks/Example)" +
                      n + R"(.orva
  deprecatedName = Old)" +
                      n + R"(
  status = stable
  Description {
)";
    for (int field = 0; field < 12; ++field) {
        text += "    Field parameter" + QByteArray::number(field) +
                " { min = 0  max = 100  comment = \"Weighs the terms against each other.\" }\n";
    }
    text += "  }\n  Window {\n    Vertical {\n";
    for (int field = 0; field < 12; ++field) {
        text += "      Field parameter" + QByteArray::number(field) +
                " { slider = yes  step = 0.1  tooltip = \"Weight\" }\n";
    }
    return text + "    }\n  }\n}\n";
}

/// Milliseconds; what was made before is gone by then.
template <class Clear, class Run> double timeOf(Clear clear, Run run)
{
    clear();
    QElapsedTimer timer;
    timer.start();
    run();
    return double(timer.nsecsElapsed()) / 1e6;
}

/// The best times of both, which take turns, so that a busy machine hits both.
template <class Clear, class First, class Second>
std::pair<double, double> bestInTurns(Clear clear, First first, Second second)
{
    std::pair best(1e9, 1e9);
    for (int round = 0; round < 15; ++round) {
        // The braces fix the order: first runs before second in each round, and second is what ran
        // last when the loop ends. main relies on that to find the modules still loaded.
        best = {std::min(best.first, timeOf(clear, first)), std::min(best.second, timeOf(clear, second))};
    }
    return best;
}

void execute(sqlite3* database, const char* sql)
{
    char* error = nullptr;
    if (sqlite3_exec(database, sql, nullptr, nullptr, &error) != SQLITE_OK) {
        qFatal("%s: %s", sql, error);
    }
}

void bind(sqlite3_stmt* statement, int column, const QString& text)
{
    // SQLite wants the length in bytes, two for each UTF-16 unit, and SQLITE_TRANSIENT makes it
    // copy the text, since the QString may be a temporary that is gone before the step.
    sqlite3_bind_text16(statement, column, text.utf16(), text.size() * 2, SQLITE_TRANSIENT);
}

QString text(sqlite3_stmt* statement, int column)
{
    // The column's size comes in bytes, so 12 bytes make a string of 6 characters. The QString
    // copies them, as SQLite's buffer lasts only until the next step.
    return QString(
        static_cast<const QChar*>(sqlite3_column_text16(statement, column)),
        sqlite3_column_bytes16(statement, column) / 2);
}

void writeSqlite(const QString& file)
{
    sqlite3* database = nullptr;
    sqlite3_open(file.toUtf8().constData(), &database);
    // Has to come before the first table, as the encoding of a database is fixed once it has
    // content. Stored as UTF-16, the texts reach QString without conversion.
    execute(database, "PRAGMA encoding = 'UTF-16'");
    execute(database, "CREATE TABLE modules (id INTEGER PRIMARY KEY, tag, name, file, line, date)");
    execute(database, "CREATE TABLE attributes (module INTEGER, tag, value, line)");
    // One transaction for all rows; otherwise SQLite would commit each insert by itself.
    execute(database, "BEGIN");
    sqlite3_stmt* module = nullptr;
    sqlite3_stmt* attribute = nullptr;
    sqlite3_prepare_v2(database, "INSERT INTO modules VALUES (?, ?, ?, ?, ?, ?)", -1, &module, nullptr);
    sqlite3_prepare_v2(database, "INSERT INTO attributes VALUES (?, ?, ?, ?)", -1, &attribute, nullptr);
    int id = 0;
    for (const ORVATree* tree : ORVAModuleDatabase::self()->getAllModules(false)) {
        // Ids count from 1 without gaps, and readSqlite uses them as indexes.
        sqlite3_bind_int(module, 1, ++id);
        bind(module, 2, tree->getName());
        bind(module, 3, tree->getValue());
        bind(module, 4, tree->getFile());
        sqlite3_bind_int(module, 5, tree->getLine());
        sqlite3_bind_int64(module, 6, ORVAFile::lastModifiedDate(tree->getFile()).toMSecsSinceEpoch());
        sqlite3_step(module);
        sqlite3_reset(module);
        for (const ORVATree* child : tree->children()) {
            // Groups such as Description and Window are skipped; only children without children of
            // their own become attributes.
            if (child->count() > 0) {
                continue;
            }
            sqlite3_bind_int(attribute, 1, id);
            bind(attribute, 2, child->getName());
            bind(attribute, 3, child->getValue());
            sqlite3_bind_int(attribute, 4, child->getLine());
            sqlite3_step(attribute);
            sqlite3_reset(attribute);
        }
    }
    // sqlite3_close refuses to close while statements are open, so both are finalized first.
    sqlite3_finalize(module);
    sqlite3_finalize(attribute);
    execute(database, "COMMIT");
    sqlite3_close(database);
}

/// What a program would hold that kept its index in SQLite: the modules by name with their attributes.
struct Record
{
    QString tag;
    QString file;
    int line = 0;
    qint64 date = 0;
    struct Attribute
    {
        QString tag;
        QString value;
        int line;
    };
    std::vector<Attribute> attributes;
};

QMap<QString, Record> readSqlite(const QString& file)
{
    sqlite3* database = nullptr;
    sqlite3_open(file.toUtf8().constData(), &database);
    QMap<QString, Record> result;
    // Slot 0 stays empty because the ids start at 1, so byId[id] is the record with that id.
    std::vector<Record*> byId(1);
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(
        database, "SELECT tag, name, file, line, date FROM modules ORDER BY id", -1, &statement, nullptr);
    while (sqlite3_step(statement) == SQLITE_ROW) {
        // QMap leaves its values in place when others are inserted, so the pointers kept in byId
        // stay good while the map grows.
        Record& record = result[text(statement, 1)];
        record = {
            text(statement, 0),
            text(statement, 2),
            sqlite3_column_int(statement, 3),
            sqlite3_column_int64(statement, 4),
            {}};
        byId.push_back(&record);
    }
    sqlite3_finalize(statement);
    sqlite3_prepare_v2(database, "SELECT module, tag, value, line FROM attributes", -1, &statement, nullptr);
    while (sqlite3_step(statement) == SQLITE_ROW) {
        byId[size_t(sqlite3_column_int(statement, 0))]->attributes.push_back(
            {text(statement, 1), text(statement, 2), sqlite3_column_int(statement, 3)});
    }
    sqlite3_finalize(statement);
    sqlite3_close(database);
    return result;
}

} // namespace

int main(int argc, char** argv)
{
    // Read when QApplication is constructed, so it has to be set before.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    PreferencesEnvironment environment;
    kx::KXErrorOutput.sendMessagesToCout(false);

    QStringList files;
    for (int i = 0; i < moduleCount; ++i) {
        // Spreads the files over 100 folders of 30: module 123 goes to
        // Group3/subGroup23/Module123.def.
        files += environment.write(
            QString("Modules/Group%1/subGroup%2/Module%3.def").arg(i % 10).arg(i % 100).arg(i), definition(i));
    }
    environment.write("Modules/.orvaidtag", "");
    environment.start();
    const QString modules = environment.home() + "/Modules";
    auto* database = ORVAModuleDatabase::self();
    orvaPrefs->setVariable("ModulePath", orvaExecutablePath() + "/../OrvaModules");
    orvaPrefs->reloadGlobalTree();

    std::vector<ORVATreePtr> parsed;
    QMap<QString, Record> records;
    const auto forget = [&] {
        database->clearModules();
        parsed.clear();
        records.clear();
    };
    const auto scan = [&] { database->loadModulesAtPath(modules, QString(), true); };
    orvaPrefs->setVariable("ModuleCache", "no");
    const auto [cold, parsing] = bestInTurns(forget, scan, [&] {
        for (const QString& file : files) {
            ORVAODLParser* parser = orvaPrefs->globalODLParser();
            parser->parseORVAODL(file);
            // The tree is kept past the parser's clear() and freed by forget, outside the clock.
            parsed.emplace_back(parser->getTree());
            parser->clear();
        }
    });
    std::printf(
        "scan and parse              %7.1f ms, parsing alone %.1f ms: %.0f %%\n", cold, parsing, 100 * parsing / cold);

    orvaPrefs->setVariable("ModuleCache", "yes");
    // The time is dropped. This scan runs with the cache on, ahead of the loads that are to use
    // it, and leaves the modules in the database for writeSqlite.
    timeOf(forget, scan);
    const QString sqliteFile = environment.home() + "/index.sqlite";
    writeSqlite(sqliteFile);
    const auto [sqlite, warm] = bestInTurns(
        forget, [&] { records = readSqlite(sqliteFile); },
        [&] { database->loadModulesAtPath(modules, QString(), false); });
    std::printf("from the cache              %7.1f ms, %d modules\n", warm, database->getAllModules(false).size());
    // records was emptied before the last cache run, so the index is read once more for its size.
    // A ratio above 1 means that the cache is slower: 30 ms against 20 ms give 1.50.
    std::printf(
        "the same index from SQLite  %7.1f ms, %d modules, ratio %.2f\n", sqlite, readSqlite(sqliteFile).size(),
        warm / sqlite);

    orvaPrefs->setVariable("UserModulePath", modules);
    orvaPrefs->setScanFiles(false);
    // Nothing is cleared here; in each round the documentation is made after a reload.
    const auto [reload, documentation] =
        bestInTurns([] {}, [] { orvaPrefs->reloadGlobalTree(); }, [] { orvaPrefs->createHtmlForUserModules(); });
    std::printf("whole warm reload           %7.1f ms (scans, validates all modules)\n", reload);
    std::printf("documentation               %7.1f ms for 1000 modules\n", documentation * 1000 / moduleCount);
}
