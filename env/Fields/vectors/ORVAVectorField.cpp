/*
 * Keeps the components of the vector fields in one array of four, of which the first _size count.
 * The setters build a complete set and pass it to store, which replaces the old one and notifies.
 * The internal readers use the array as it stands, while the other getters run updateValue first.
 */
#include "ORVAVectorField.h"

#include "numberText.h"

#include <algorithm>

// size may be 4 at most, the length of the array.
ORVAVectorField::ORVAVectorField(QObject* parent, int size) : ORVAField(parent), _size(size)
{
    mark(TakesNumbers, true);
}

int ORVAVectorField::size()
{
    return _size;
}

double ORVAVectorField::internalValue(int i)
{
    return i >= 0 && i < _size ? _components[i] : 0.0;
}

const ORVAVec4f& ORVAVectorField::components()
{
    updateValue();
    return _components;
}

void ORVAVectorField::store(const ORVAVec4f& components)
{
    _components = components;
    notify();
}

double ORVAVectorField::value(int i)
{
    updateValue();
    return internalValue(i);
}

QVariantList ORVAVectorField::vectorValue()
{
    updateValue();
    QVariantList numbers;
    for (int i = 0; i < _size; ++i) {
        numbers += _components[i];
    }
    return numbers;
}

QVariantList ORVAVectorField::constVectorValue()
{
    return vectorValue();
}

void ORVAVectorField::setVectorValue(const QVariantList& value)
{
    ORVAVec4f numbers;
    // With size 3, the list 1, 2 gives 1, 2, 0, and the list 1, 2, 3, 4 gives 1, 2, 3.
    for (int i = 0; i < std::min(_size, value.size()); ++i) {
        numbers[i] = value[i].toDouble();
    }
    store(numbers);
}

void ORVAVectorField::setValue(const QVariantList& value)
{
    setVectorValue(value);
}

QString ORVAVectorField::formattedStringValue(const QString& cformat, int i)
{
    const double component = value(i);
    return orvaFormatted(cformat, component, orvaNumberText(component));
}

void ORVAVectorField::setStringValue(const QString& value)
{
    ORVAVec4f numbers;
    // Components that the scan does not write stay 0.
    orvaScanNumbers(value, &numbers[0], _size);
    store(numbers);
}

QString ORVAVectorField::constStringValue()
{
    return stringValue();
}

QString ORVAVectorField::internalStringValue()
{
    return orvaNumbersText(&_components[0], _size);
}

void ORVAVectorField::takeNumbers(const double* numbers, int count)
{
    // Cleared first, so that components beyond count become 0 instead of keeping old numbers.
    // Nothing is notified here.
    _components = ORVAVec4f();
    std::copy_n(numbers, std::min(_size, count), &_components[0]);
}

#include "moc_ORVAVectorField.cpp"
