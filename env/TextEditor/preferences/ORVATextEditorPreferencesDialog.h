#pragma once

#include "ORVATextEditorPreferences.h"

#include <QDialog>

class QLabel;
class QListWidget;
class QListWidgetItem;
class QStackedWidget;

/// Edits a copy of the editor's preferences, which Apply and Ok make the current ones. It deletes itself when closed.
class ORVATEXTEDITOR_EXPORT ORVATextEditorPreferencesDialog : public QDialog
{
    Q_OBJECT
public:
    explicit ORVATextEditorPreferencesDialog(QWidget* parent);

    ORVATextEditorPreferences& settings() { return _settings; }

public slots:
    void changePage(QListWidgetItem* current, QListWidgetItem* previous);
    void okPressed();
    void applyPressed();

private:
    void createListItems();

    ORVATextEditorPreferences _settings;
    QListWidget* _pageList;
    QStackedWidget* _pages;
    QLabel* _title;
};
