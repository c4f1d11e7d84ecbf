#pragma once

#include "ORVAIDEExport.h"

#include <QLineEdit>

class QTreeWidget;

/// Finds modules by a part of their name while the user types; Return puts the chosen one into the network.
class ORVAIDE_EXPORT ORVAQuickSearch : public QLineEdit
{
    Q_OBJECT
public:
    explicit ORVAQuickSearch(QWidget* parent);
    ~ORVAQuickSearch() override;

signals:
    void moduleChosen(const QString& name);
    void cancelled();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void search();
    void choose();

    QTreeWidget* _results;
};
