#!/usr/bin/env python3
"""Writes the SQL that creates our databases from tables.tsv, the one definition of every table.

make_sql.py FOLDER   writes FOLDER/directory.sql (the central directory) and FOLDER/company.sql (the
                     database of one company). Both run inside an empty schema of any name; the rows that
                     each begins with stand in directory_rows.sql and company_rows.sql.
                     FOLDER/directory_additions.sql and FOLDER/additions.sql bring those of earlier versions
                     up to date. They run while programs work, and as often as somebody likes.
"""
import csv
import pathlib
import re
import subprocess
import sys

DIRECTORY = "directory."
WITHOUT_PREFIX = {"CONTROL"}

# Every written self-inspection task is copied to its audit table. They work with the rights of who has made them:
# on another server, a restored database needs its own.
AUDIT_TRIGGERS = """\
CREATE OR REPLACE TRIGGER z9caut_insert AFTER INSERT ON z9caut FOR EACH ROW
INSERT INTO z9caut_a SELECT * FROM z9caut WHERE Id = NEW.Id;
CREATE OR REPLACE TRIGGER z9caut_update AFTER UPDATE ON z9caut FOR EACH ROW
INSERT INTO z9caut_a SELECT * FROM z9caut WHERE Id = NEW.Id;
"""


def read_tables(path):
    """Table code -> its rows, in the order of the file."""
    tables = {}
    with open(path, encoding="utf-8", newline="") as file:
        for row in csv.DictReader(file, delimiter="\t", quoting=csv.QUOTE_NONE):
            tables.setdefault(row["table"], []).append(row)
    return tables


def real_name(code):
    if code.startswith(DIRECTORY):
        return code[len(DIRECTORY):].lower()
    return code.lower() if code in WITHOUT_PREFIX else "z9" + code.lower()


def numbered(code):
    """Sche_0..9 stands for ten tables."""
    match = re.fullmatch(r"(.*_)(\d)\.\.(\d)", code)
    if not match:
        return [code]
    return [match[1] + str(n) for n in range(int(match[2]), int(match[3]) + 1)]


def column_sql(row):
    if row["default"] == "auto":
        return f"`{row['column']}` {row['type']} NOT NULL AUTO_INCREMENT"
    filled = "" if row["type"].endswith(" null") else " NOT NULL"  # pages for registration leave some empty
    return f"`{row['column']}` {row['type']}{filled} DEFAULT {row['default']}"


def keys_sql(rows):
    keys = {}
    for position, row in enumerate(rows):
        for key in filter(None, row["key"].split(",")):
            name, _, place = key.partition(".")
            keys.setdefault(name, []).append((int(place or position), row["column"]))
    for name, columns in keys.items():
        kind = {"PK": "PRIMARY KEY", "UQ": "UNIQUE KEY `UQ`"}.get(name, f"KEY `{name}`")
        yield f"{kind} ({', '.join(f'`{column}`' for _, column in sorted(columns))})"


def copied(tables, rule):
    """The lines of a table that is like another one, perhaps with other keys: "no PK,IX1(Id+LastUpdate)"."""
    rows = tables[rule["type"].removeprefix("like ")]
    keys = list(keys_sql(rows))
    for change in filter(None, rule["key"].split(",")):
        if change == "no PK":
            keys = [key for key in keys if not key.startswith("PRIMARY")]
        else:
            name, columns = re.fullmatch(r"(\w+)\((.*)\)", change).groups()
            keys.append(f"KEY `{name}` (`{'`, `'.join(columns.split('+'))}`)")
    return [column_sql(row) for row in rows] + keys


def table_sql(tables, code, create="CREATE TABLE"):
    rows = tables[code]
    lines = copied(tables, rows[0]) if rows[0]["column"] == "*" else [column_sql(row) for row in rows] + list(keys_sql(rows))
    return "\n".join(f"{create} `{real_name(name)}` (\n  " + ",\n  ".join(lines) +
                     "\n) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_general_ci;" for name in numbered(code))


def added_sql(tables, code):
    """Each in its place, since rows are copied from table to table whole."""
    rows = tables[code]
    rows = tables[rows[0]["type"].removeprefix("like ")] if rows[0]["column"] == "*" else rows
    places = ["FIRST"] + [f"AFTER `{row['column']}`" for row in rows]
    changes = [f"ADD COLUMN IF NOT EXISTS {column_sql(row)} {place}" for row, place in zip(rows, places)
               if row["default"] != "auto"]
    # Once they had to be filled.
    changes += [f"MODIFY {column_sql(row)}" for row in rows if row["type"].endswith(" null")]
    changes += [key.replace("KEY", "ADD KEY IF NOT EXISTS", 1) for key in keys_sql(rows) if key.startswith("KEY")]
    return "\n".join(f"ALTER TABLE `{real_name(name)}`\n  " + ",\n  ".join(changes) + ";" for name in numbered(code))


def text_sql(text):
    text = text.replace("\\", "\\\\").replace("\\\\n", "\\n").replace("'", "''")
    return f"'{text}'"


def renewed_texts_sql():
    """New texts, and the present wording where a former one still stands: what the plant has changed itself stays.

    The buttons of a question, and which one is first, belong to the program.
    """
    texts = pathlib.Path(__file__).parent.parent / "texts"
    shipped = subprocess.run([texts / "lang-sql"], check=True, capture_output=True, encoding="utf-8").stdout
    yield shipped.rstrip(";\n") + "\nON DUPLICATE KEY UPDATE Type=VALUES(Type);"
    with open(texts / "texts.tsv", encoding="utf-8", newline="") as file:
        present = {row["key"]: row for row in csv.DictReader(file, delimiter="\t", quoting=csv.QUOTE_NONE)}
    for line in (texts / "former.tsv").read_text(encoding="utf-8").splitlines():
        key, language, former = line.split("\t")
        if key in present:
            yield (f"UPDATE z9lang SET {language}={text_sql(present[key][language])} "
                   f"WHERE Id={text_sql(key)} AND BINARY {language}={text_sql(former)};")


def additions():
    """The SQL that brings a directory and a company's database of an earlier version up to date."""
    tables = read_tables(pathlib.Path(__file__).parent / "tables.tsv")
    statements = {"directory": [], "company": []}
    for code in tables:
        statements["directory" if code.startswith(DIRECTORY) else "company"] += [
            table_sql(tables, code, "CREATE TABLE IF NOT EXISTS"), added_sql(tables, code)]
    # The client may take the file for Latin text, depending on where it runs, and triggers keep that.
    statements["company"] += ["SET NAMES utf8mb4;", AUDIT_TRIGGERS, *renewed_texts_sql()]
    return {name: "\n".join(texts) + "\n" for name, texts in statements.items()}


def databases():
    """The SQL of the central directory and of a company's database."""
    source = pathlib.Path(__file__).parent
    tables = read_tables(source / "tables.tsv")
    statements = {"directory": [], "company": []}
    for code in tables:
        statements["directory" if code.startswith(DIRECTORY) else "company"].append(table_sql(tables, code))
    statements["company"].append(AUDIT_TRIGGERS)
    return {name: "\n".join(texts + [(source / f"{name}_rows.sql").read_text(encoding="utf-8")])
            for name, texts in statements.items()}


def main():
    folder = pathlib.Path(sys.argv[1])
    folder.mkdir(parents=True, exist_ok=True)
    files = databases()
    files["directory_additions"], files["additions"] = additions().values()
    for name, text in files.items():
        (folder / f"{name}.sql").write_text(text, encoding="utf-8")


if __name__ == "__main__":
    main()
