#!/usr/bin/env python3
"""Writes the SQL from which the console makes databases.

make_templates.py FOLDER   writes FOLDER/NAME.sql, one for each kind of new company, and
                           FOLDER/server/directory.sql for the central directory of a server

The console runs such a file line by line: a statement ends with its line. The company's database has the tables of
every other one and what somebody needs to record at once: states, units, shifts, a product and some processes. The
example plant lends what is the same everywhere.
"""
import pathlib
import re
import subprocess
import sys

import make_sql

ROOT = pathlib.Path(__file__).resolve().parent.parent
sys.path.append(str(ROOT / "example"))
import make_plant  # noqa: E402

DATABASE = "tarskz9_0000000000"  # the console puts the company's own name in its place
AREA = "PLANT"
PRODUCT = dict(Id="PRODUCT", Equiv=1, Desc_en="Product", Desc_de="Produkt", Desc_es="Producto", Desc_it="Prodotto",
               Desc_pt="Produto", Desc_sk="Výrobok", Desc_zh="产品")
CYCLE = dict(CycleT=60, CycleQ=1)
CALCULATION = "QUANTITY"
BY_HAND, APPLIANCE, BOX, OPC_UA = 4, 11, 13, 12  # what reads the signals

# Name: processes, what reads their signals, settings
TEMPLATES = {
    "SIMULATION 4 PROCESSES": (4, BY_HAND, dict(Simulation=1)),
    "COMMUNITY SIMULATION 1 PROCESS": (1, BY_HAND, dict(Simulation=1)),
    "MANUAL MONITORING 1 PROCESS": (1, BY_HAND, dict(GenAutoMTP=1)),  # each machine makes every product
    "WORK MANAGEMENT": (1, None, {}),
    "PHTBOX": (1, APPLIANCE, {}),
    "1TBOX": (1, BOX, {}),
    "OPC": (1, OPC_UA, {}),
    "LOCAL": (1, OPC_UA, {}),
}


def process_rows(states, products, name, order, reader):
    """A process with its standards for each state and product, and its signals: a counter and on/off."""
    man = 0 if reader is None else 73 if reader == BY_HAND else 137
    rows = {table: [dict(Id=name)] for table in ("Macs", "OEEs", "OCEs", "MTB2", "Gamm")}
    rows["Mach"] = [{**make_plant.MACHINE, **CYCLE, "Id": name, "Desc": f"Process {order}", "Order": order,
                     "Id_Calc": CALCULATION, "CycleOT": CYCLE["CycleT"], "Man": man}]
    rows["MTP1"] = [dict(Id=f"{name}-{state['Id']}", ActPct=100) for state in states if state["TUType"] != "5"]
    rows["MTP2"] = [dict(Id=f"{name}-0-{product['Id']}-{make_plant.STANDARDS_SINCE}", CycleOT=CYCLE["CycleT"], ActPct=100,
                         **CYCLE) for product in products]
    rows["Moni"] = [] if reader is None else [
        dict(Id_Devi="INIT", Id_Vendor=reader, OpcServer="localhost", Topic=name, Item=item, SType=kind, Id_Mach=name,
             Desc=text, Qn=1, PType=signal, Trace=1, StoreDB=1) for item, kind, text, signal in (("C00", 1, "Pieces", 0), ("X02", 2, "On", 10))]
    return rows


def company_rows(processes, reader, settings):
    masters = make_plant.read_masters()
    names = [f"{number:04}" for number in range(1, processes + 1)]
    # They belong to no product, so that they stand for all that the plant will add.
    bad = [row for row in masters["Prod"] if row["Id"] in ("SCRAP", "REWORK")]
    products = [PRODUCT, *bad]
    rows = {
        "TiUs": [dict(row, ActPct=100) for row in masters["TiUs"]],
        "Unit": masters["Unit"],
        # Machines may count kg: who records is asked for the "Quantity", without a unit.
        "Calc": [dict(Id=CALCULATION, Vars="Quantity", Units="Quantity", Alg='"Quantity"')],
        "Shif": [dict(row, Id_Resp="") for row in masters["Shif"]],
        "Team": [dict(row, Id_Resp="") for row in masters["Team"]],
        "Peri": masters["Peri"],
        "Even": masters["Even"],
        "Prod": products,
        "Devi": [dict(Id="INIT", NoKeyb=1, AllowMin=1, FDOW=1)],
        "Line": [{**make_plant.AREA, "Id": AREA, "Desc": "Plant", "Alg": "+".join(f'"{name}"' for name in names)}],
        "LiLi": [dict(Id_Line1="*", Id_Line2=AREA)],
        "LiMa": [dict(Id_Line=AREA, Id_Mach=name, IsRepresent=int(name == names[0])) for name in names],
        "Conf": [dict(Id_Devi="CENTRAL", Var=key, Val=str(value)) for key, value in settings.items()],
    }
    for order, name in enumerate(names, 1):
        for table, added in process_rows(masters["TiUs"], products, name, order, reader).items():
            rows.setdefault(table, []).extend(added)
    if "Simulation" not in settings:
        del rows["MTP1"]  # like all that are added, the first process may have each state, also new ones
    return "".join(make_plant.insert_sql(*entry) for entry in rows.items() if entry[1])


def lines_of(sql):
    """Only a statement's last line may end with a semicolon, and nobody takes comments out."""
    lines = [line for line in sql.splitlines() if line and not line.startswith("--")]
    if broken := [line for line in lines if ";" in line[:-1]]:
        sys.exit(f"A semicolon within a line: {broken[0]}")
    return lines


def language_line():
    """The console takes a line of this beginning whole, whatever the texts hold."""
    sql = subprocess.run([ROOT / "texts" / "lang-sql"], check=True, capture_output=True, encoding="utf-8").stdout
    return " ".join(re.sub("^INSERT INTO z9lang", "insert into `z9lang`", sql).splitlines())


def write(path, lines):
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text("".join(line + "\r\n" for line in lines), encoding="utf-8", newline="")


def main():
    folder = pathlib.Path(sys.argv[1])
    databases = make_sql.databases()
    begin = [f"CREATE DATABASE `{DATABASE}` DEFAULT CHARACTER SET utf8mb4 COLLATE utf8mb4_general_ci;", f"USE `{DATABASE}`;"]
    begin += lines_of(databases["company"]) + [language_line()]
    for name, what in TEMPLATES.items():
        write(folder / f"{name}.sql", begin + lines_of(company_rows(*what)))
    write(folder / "server" / "directory.sql", lines_of(make_sql.additions()["directory"]))


if __name__ == "__main__":
    main()
