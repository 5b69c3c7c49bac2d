// One table of columns per record class: reading a row, inserting, the list text and JSON follow from it.
//
//     struct Units {
//         QString Id;
//         int Order = 0;
//         static constexpr const char *table = "Unit";
//         static constexpr auto columns() {
//             return std::tuple{Column{"Id", &Units::Id}, Column{"Order", &Units::Order}};
//         }
//     };
//
// The columns stand in the order of the database table, because inserts carry values by position.
// A text column whose name begins with "Id" or is a key with a stamp refuses the separators of change
// records; other texts get blanks in their place; addresses are percent-encoded.
#pragma once
#include "core/common/ChangeRecord.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/system/RunTimeError.h"

#include <limits>
#include <numeric>
#include <string_view>
#include <tuple>
#include <type_traits>

enum class ColumnKind { Auto, Key, Text, Address };

template <typename Class, typename Member>
struct Column {
    using Type = Member;
    const char *name;
    Member Class::*member;
    const char *exportName = nullptr; // where the export name is not the column's own in lower case
    ColumnKind kind = ColumnKind::Auto;

    constexpr Column(const char *columnName, Member Class::*pointer, const char *exported = nullptr,
                     ColumnKind columnKind = ColumnKind::Auto)
        : name(columnName), member(pointer), exportName(exported), kind(columnKind) {}

    constexpr ColumnKind effectiveKind() const {
        if (kind != ColumnKind::Auto)
            return kind;
        const std::string_view text(name);
        const bool key = text.substr(0, 2) == "Id" || text == "MachDate" || text == "DateMach";
        return key ? ColumnKind::Key : ColumnKind::Text;
    }
};

namespace record {

// A column of Class whose member has one of these types. Lists hold these, so that a class with many columns
// costs the compiler no more than one with few.
template <typename Class>
class AnyColumn {
public:
    template <typename Base, typename Member>
    constexpr AnyColumn(const char *name, Member Base::*member, const char *exported = nullptr,
                        ColumnKind kind = ColumnKind::Auto)
        : m_name(name), m_exportName(exported), m_kind(kind), m_member(static_cast<Member Class::*>(member)) {
    }
    template <typename Base>
    constexpr AnyColumn(const AnyColumn<Base> &other)
        : m_name(other.m_name), m_exportName(other.m_exportName), m_kind(other.m_kind),
          m_member(other.m_member) {}

    constexpr const char *name() const { return m_name; }

    template <typename Function>
    constexpr void visit(Function &&function) const {
        const auto call = [&](auto member) { function(Column{m_name, member, m_exportName, m_kind}); };
        switch (m_member.type) {
        case Text:
            return call(m_member.text);
        case Byte:
            return call(m_member.byte);
        case Short:
            return call(m_member.small);
        case Int:
            return call(m_member.integer);
        case Long:
            return call(m_member.large);
        case Float:
            return call(m_member.single);
        case Double:
            return call(m_member.real);
        case Bool:
            return call(m_member.flag);
        }
    }

private:
    template <typename Other>
    friend class AnyColumn;
    enum Type { Text, Byte, Short, Int, Long, Float, Double, Bool };
    struct Pointer {
        Type type;
        union {
            QString Class::*text;
            quint8 Class::*byte;
            qint16 Class::*small;
            qint32 Class::*integer;
            qint64 Class::*large;
            float Class::*single;
            double Class::*real;
            bool Class::*flag;
        };
        constexpr Pointer(QString Class::*member) : type(Text), text(member) {}
        constexpr Pointer(quint8 Class::*member) : type(Byte), byte(member) {}
        constexpr Pointer(qint16 Class::*member) : type(Short), small(member) {}
        constexpr Pointer(qint32 Class::*member) : type(Int), integer(member) {}
        constexpr Pointer(qint64 Class::*member) : type(Long), large(member) {}
        constexpr Pointer(float Class::*member) : type(Float), single(member) {}
        constexpr Pointer(double Class::*member) : type(Double), real(member) {}
        constexpr Pointer(bool Class::*member) : type(Bool), flag(member) {}
        template <typename Other>
        constexpr Pointer(const Other &other) : Pointer(converted(other)) {}
        template <typename Other>
        static constexpr Pointer converted(const Other &other) {
            switch (int(other.type)) {
            case Text:
                return Pointer(static_cast<QString Class::*>(other.text));
            case Byte:
                return Pointer(static_cast<quint8 Class::*>(other.byte));
            case Short:
                return Pointer(static_cast<qint16 Class::*>(other.small));
            case Int:
                return Pointer(static_cast<qint32 Class::*>(other.integer));
            case Long:
                return Pointer(static_cast<qint64 Class::*>(other.large));
            case Float:
                return Pointer(static_cast<float Class::*>(other.single));
            case Double:
                return Pointer(static_cast<double Class::*>(other.real));
            default:
                return Pointer(static_cast<bool Class::*>(other.flag));
            }
        }
    };
    const char *m_name;
    const char *m_exportName;
    ColumnKind m_kind;
    Pointer m_member;
};

template <typename Class, size_t count>
struct Columns {
    AnyColumn<Class> list[count];
    static constexpr size_t size = count;
};

template <typename Class, size_t count, size_t... index>
constexpr Columns<Class, count> columnsOf(const AnyColumn<Class> (&list)[count],
                                          std::index_sequence<index...>) {
    return {{list[index]...}};
}
template <typename Class, size_t count>
constexpr Columns<Class, count> columns(const AnyColumn<Class> (&list)[count]) {
    return columnsOf<Class>(list, std::make_index_sequence<count>());
}

template <typename Class, typename First, typename Second, size_t... a, size_t... b>
constexpr Columns<Class, sizeof...(a) + sizeof...(b)>
joinedTwo(const First &first, const Second &second, std::index_sequence<a...>, std::index_sequence<b...>) {
    return {{AnyColumn<Class>(first.list[a])..., AnyColumn<Class>(second.list[b])...}};
}
template <typename Class, typename First, typename Second, typename... More>
constexpr auto joined(const First &first, const Second &second, const More &...more) {
    const auto two = joinedTwo<Class>(first, second, std::make_index_sequence<First::size>(),
                                      std::make_index_sequence<Second::size>());
    if constexpr (sizeof...(More) == 0)
        return two;
    else
        return joined<Class>(two, more...);
}

template <typename T>
inline constexpr auto columnList = T::columns();

template <typename T>
inline constexpr size_t columnCount = decltype(T::columns())::size;

// Calls function(column) for each column in table order.
template <typename T, typename Function>
void forEachColumn(Function &&function) {
    for (const auto &column : columnList<T>.list)
        column.visit(function);
}

// Can a member of that type hold the number?
template <typename Value>
bool fits(double number) {
    if constexpr (std::is_integral_v<Value> && !std::is_same_v<Value, bool>)
        return number >= double(std::numeric_limits<Value>::min()) &&
               number <= double(std::numeric_limits<Value>::max());
    else
        return true;
}

// A database text as a member's value; false when it is no value of that type.
template <typename Value>
bool fromText(QByteArrayView text, Value &value) {
    if constexpr (std::is_same_v<Value, QString>) {
        value = QString::fromUtf8(text);
        return true;
    } else {
        if (text.isEmpty()) {
            value = Value();
            return true;
        }
        bool good = false;
        const double number = text.toDouble(&good);
        if constexpr (std::is_same_v<Value, qint64>) {
            value = text.contains('.') ? qint64(number) : text.toLongLong(&good);
        } else {
            good = good && fits<Value>(number);
            if (good)
                value = Value(number);
        }
        return good;
    }
}

// Where each column of T stands in a result; found once a result, not once a row. -1: not selected.
template <typename T>
const std::array<int, columnCount<T>> &positions(const odbc::ResultSet &result) {
    thread_local quint64 serial = 0;
    thread_local std::array<int, columnCount<T>> indexes;
    if (serial != result.serial()) {
        size_t next = 0;
        forEachColumn<T>([&](const auto &column) { indexes[next++] = result.columnIndex(column.name); });
        serial = result.serial();
    }
    return indexes;
}

template <typename T>
using Positions = std::array<int, columnCount<T>>;

// Copies one row of a result into a record. Columns that were not selected stay as they are.
// False when a value can't be read.
template <typename T>
bool readRow(const odbc::ResultSet &result, int row, const Positions<T> &where, T &target) {
    size_t next = 0;
    bool good = true;
    forEachColumn<T>([&](const auto &column) {
        const int index = where[next++];
        if (index >= 0 && !fromText(result.utf8(row, index), target.*column.member))
            good = false;
    });
    return good;
}

// Reads every column of T from "SELECT a.*, b.*", where T's table begins at that column: a name that both
// tables have would be found in the first only.
template <typename T>
bool readJoined(const odbc::ResultSet &result, int row, int firstColumn, T &target) {
    Positions<T> where;
    std::iota(where.begin(), where.end(), firstColumn);
    return readRow(result, row, where, target);
}

// All rows of a statement that begins with every column of T: "SELECT a.*, ...". Rows that can't be read are
// left out.
template <typename T>
QList<T> loadFrom(const QString &statement) {
    QList<T> records;
    const auto rows = edb().query(statement);
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        T next;
        if (readJoined(*rows, row, 0, next))
            records.append(std::move(next));
    }
    return records;
}

// The same as readRow for the current row of a selection. False, with the selection's error set, when a value
// can't be read: loaders skip such a row.
template <typename T>
bool read(int db, T &target) {
    const odbc::ResultSet *result = edb().Res(db);
    if (!result || edb().Eof(db) || edb().Bof(db))
        return false;
    const bool good = readRow(*result, edb().CurrentIndex(db), positions<T>(*result), target);
    if (!good)
        edb().LetLastError(db, RunTimeError::TypeMismatch);
    return good;
}

// Every row of a query as records; rows that can't be read are left out.
template <typename T>
QList<T> load(const EdbQuery &query) {
    QList<T> records;
    for (EdbRows rows(query); rows; rows.next()) {
        T next;
        if (read(rows.number(), next))
            records.append(std::move(next));
    }
    return records;
}

// The table that a record belongs to. A class that serves two tables (live and planned, products and tasks)
// says which one in code(); all functions that take a record follow it.
template <typename T>
QString tableOf(const T &source) {
    if constexpr (requires { source.code(); })
        return source.code();
    else
        return QLatin1String(T::table);
}

// The one row with that key; false when there is none.
template <typename T>
bool loadById(const QString &id, T &target, const char *key = "Id") {
    const QString column = QLatin1String(key);
    EdbRows rows({.table = tableOf(target), .where = column + u'=' + sqlText(id), .limit = 1});
    return rows && read(rows.number(), target);
}

// Appends all values in table order to an insert.
template <typename T>
void addValues(ChangeRecord &change, const T &source) {
    forEachColumn<T>([&](const auto &column) {
        const auto &value = source.*column.member;
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, QString>) {
            switch (column.effectiveKind()) {
            case ColumnKind::Key:
                change.key(value);
                break;
            case ColumnKind::Address:
                change.address(value);
                break;
            default:
                change.value(value);
            }
        } else {
            change.value(value);
        }
    });
}

// The update of every column but the key and those that somebody else keeps, without a condition; see
// sendUpdate.
template <typename T>
ChangeRecord assignments(const T &source, const char *key = "Id", const QByteArrayList &except = {}) {
    ChangeRecord change = ChangeRecord::update(tableOf(source));
    forEachColumn<T>([&](const auto &column) {
        const QString name = QLatin1String(column.name);
        const auto &value = source.*column.member;
        if (name == QLatin1String(key) || except.contains(column.name))
            return;
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, QString>) {
            if (column.effectiveKind() == ColumnKind::Key)
                change.setKey(name, value);
            else if (column.effectiveKind() == ColumnKind::Address)
                change.setAddress(name, value);
            else
                change.set(name, value);
        } else {
            change.set(name, value);
        }
    });
    return change;
}

// Only the columns that differ from the former record.
template <typename T>
ChangeRecord changedAssignments(const T &former, const T &now, const char *key = "Id") {
    QByteArrayList unchanged;
    forEachColumn<T>([&](const auto &column) {
        if (former.*column.member == now.*column.member)
            unchanged << column.name;
    });
    return assignments(now, key, unchanged);
}
template <typename T>
bool isSame(const T &one, const T &other) {
    bool same = true;
    forEachColumn<T>([&](const auto &column) { same = same && one.*column.member == other.*column.member; });
    return same;
}

template <typename T>
ChangeRecord insertion(const T &source) {
    ChangeRecord change = ChangeRecord::insert(tableOf(source));
    addValues(change, source);
    return change;
}

template <typename T>
ChangeRecord replacement(const T &source) {
    ChangeRecord change = ChangeRecord::insertOrReplace(tableOf(source));
    addValues(change, source);
    return change;
}

template <typename AnyColumn>
QString exportName(const AnyColumn &column) {
    return column.exportName ? QString::fromLatin1(column.exportName)
                             : QString::fromLatin1(column.name).toLower();
}

// The export names joined by tabs: the header of the record's list text.
template <typename T>
QString properties() {
    QStringList names;
    forEachColumn<T>([&](const auto &column) { names << exportName(column); });
    return names.join(u'\t');
}

template <typename T>
QStringList columnNames() {
    QStringList names;
    forEachColumn<T>([&](const auto &column) { names << QString::fromLatin1(column.name); });
    return names;
}

// All values as texts in table order. Plain: numbers with a point; Regional: as people read them here.
enum class Numbers { Plain, Regional };
template <typename T>
QStringList texts(const T &source, Numbers form) {
    QStringList values;
    forEachColumn<T>([&](const auto &column) {
        const auto &value = source.*column.member;
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, QString>)
            values << value;
        else if (form == Numbers::Plain)
            values << ChangeRecord::numberText(value);
        else
            values << VarnekUtiCommon::FieldToText(value);
    });
    return values;
}

// The highest Order of T's table and one more; 1 for an empty table.
template <typename T>
int nextOrder() {
    EdbRows rows({.table = QLatin1String(T::table), .fields = QStringLiteral("MAX(`Order`) AS `Order`")});
    return (rows ? rows.integer("Order") : 0) + 1;
}

} // namespace record
