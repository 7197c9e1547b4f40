/*
 * Examines the run-time descriptions of types: their fields, enumerators, elements and sizes, and
 * the operations that work on an instance through untyped pointers. There is one description for a
 * type, so its address can serve as its identity.
 */
#include "core/types/type_info.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace shop {
struct Order {
    int count = 0;
};
BOOST_DESCRIBE_STRUCT(Order, (), (count))
} // namespace shop

namespace {

enum class Color { red, green, blue };
BOOST_DESCRIBE_ENUM(Color, red, green, blue)

struct Point {
    int x = 0;
    qint64 y = 0;
};
BOOST_DESCRIBE_STRUCT(Point, (), (x, y))

struct Shape {
    Color color = Color::green;
    QString title;
    QList<Point> points;
    EnumSet<Color> palette;
};
BOOST_DESCRIBE_STRUCT(Shape, (), (color, title, points, palette))

struct Label {
    QString text;
    int size; // without an initialiser
};
BOOST_DESCRIBE_STRUCT(Label, (), (text, size))

TEST(TypeInfo, DescribesARecordWithItsFieldsInOrder)
{
    const TypeInfo &shape = type_info<Shape>();
    ASSERT_EQ(shape.fields.size(), 4u);
    EXPECT_TRUE(shape.is_managed);
    EXPECT_EQ(shape.fields[0].type->enumerators[2].name, "blue"_L1);
    EXPECT_EQ(shape.fields[1].type->kind, TTypeKind::tkUString);
    // Compares addresses, not contents.
    EXPECT_EQ(shape.fields[2].type->element, &type_info<Point>());
    EXPECT_FALSE(type_info<Point>().is_managed);
    // Three colours fit into the bits of one byte.
    EXPECT_EQ(shape.fields[3].type->size, 1);

    Shape instance;
    instance.points = {{1, 2}, {3, 4}};
    const FieldInfo &points = shape.fields[2];
    // The field's description turns the address of the record into that of the field, and the list
    // operations then work on the live instance. The const instance takes the reading path, resize
    // needs the mutable one.
    EXPECT_EQ(points.type->length(points.in(&std::as_const(instance))), 2);
    points.type->resize(points.in(&instance), 3);
    EXPECT_EQ(instance.points.size(), 3);
}

TEST(TypeInfo, AListGrowsByRecordsWithAValue)
{
    QList<Label> labels;
    type_info<QList<Label>>().resize(&labels, 3);
    // New elements must be value-initialised, or size would hold an indeterminate value that must
    // not be read.
    for (const Label &label : labels)
        EXPECT_EQ(label.size, 0);
}

TEST(TypeInfo, IsFoundByNameBeforeItsFirstUse)
{
    // The lookup goes by the qualified name, and it comes first so that no earlier type_info call
    // in this test could have made the type known.
    const TypeInfo *found = find_type_by_name("shop::Order");
    EXPECT_EQ(found, type_info<QList<shop::Order>>().element);
    EXPECT_EQ(find_type_by_name("Order"), nullptr);
}

} // namespace
