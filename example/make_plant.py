#!/usr/bin/env python3
"""Prints the SQL that fills an empty company database with the example plant: two halls, twelve machines.

make_plant.py [--days N] [--password TEXT]

The tables of the folder plant/ say what the plant has; history.py adds some days of records up to now.
Without a password nobody can log in; the installation gives each person one of their own.
"""
import argparse
import csv
import hashlib
import pathlib
import platform
from datetime import datetime, timedelta

from history import History

FOLDER = pathlib.Path(__file__).parent / "plant"
STANDARDS_SINCE = "20240101000000"
ALL_ROLES = 2 ** 42 - 1 - 2 ** 30  # nobody has a central account

# The same for every machine.
MACHINE = dict(
    Id_Calc="PIECES", Id_Unit="pcs", StShort=180, PrShort=3600, LockRec=240, Id_StTU="MICR",
    Y0=75, G0=85, Y1=85, G1=95, Y2=95, G2=98, Y3=75, G3=85, Y5=120, G5=240, Y6=30, G6=15, Y7=80, G7=90,
    Y4=9999, G4=9999)  # of failures: a year has more than a shift, so the time between them decides
# What a moulder may take in an hour, and the targets between the most (0 %) and the least.
LIMITS = dict(POWER=dict(ConsMin=12, ConsMax=24, CostMin=0.21, CO2=0.38),
              WATER=dict(ConsMin=180, ConsMax=260, CostMin=0.004, CO2=0))
# Of the lists of orders: machine, order, quantity, target, planned start, estimated end, product with its description,
# comment and real start.
ORDER_COLUMNS = sum(1 << column for column in (2, 4, 5, 6, 7, 14, 15, 16, 17, 18))
DUE_DATE = 1 << 8  # for planners
# Signals of the machines are read here.
MONITOR = dict(Host=platform.node(), Id_Devi="CENTRAL", Id_Vendor=4, OpcServer="localhost", Qn=1, MinCycle=1, Trace=1,
               StoreDB=1)
PICTURE = "svg"  # the last part of its stored name; example/pictures/ holds them
AREA = {key: value for key, value in MACHINE.items() if key[0] in "YG" and key[1:].isdigit()}


def read_masters():
    masters = {}
    for path in sorted(FOLDER.glob("*.tsv")):
        with open(path, encoding="utf-8", newline="") as file:
            masters[path.stem] = list(csv.DictReader(file, delimiter="\t", quoting=csv.QUOTE_NONE))
    return masters


def picture_file(name):
    """Of an area, or of a machine by its kind; None without one."""
    files = (FOLDER.parent / "pictures" / f"{part}.{PICTURE}" for part in (name, name[:2]))
    return next((file for file in files if file.exists()), None)


def password_digest(password):
    return hashlib.sha256(password.encode("cp1252")).hexdigest()


def role_mask(text):
    """Numbers, or "all but" some that others have."""
    everything = text.startswith("all but ")
    named = sum(1 << int(bit) for bit in text.removeprefix("all but ").split(","))
    return ALL_ROLES & ~named if everything else named


def areas_below(masters, area):
    inner = [row["Id_Line2"] for row in masters["LiLi"] if row["Id_Line1"] == area]
    return [area] + [below for line in inner for below in areas_below(masters, line)]


def write_links(masters, rows, table, owner, key, halls):
    """The areas below the given halls and their machines, linked to a person (PeLi, PeMa) or terminal."""
    areas = [area for hall in halls.split(",") for area in areas_below(masters, hall)]
    rows.setdefault(table + "Li", []).extend({owner: key, "Id_Line": area} for area in areas)
    rows.setdefault(table + "Ma", []).extend(
        {owner: key, "Id_Mach": row["Id_Mach"]} for row in masters["LiMa"] if row["Id_Line"] in areas)


def write_machines(masters, rows):
    states = [row["Id"] for row in masters["TiUs"] if row["TUType"] != "5"]
    bad_products = [row["Id"] for row in masters["Prod"] if row["ProdType"] != "0"]
    for machine in masters["Mach"]:
        name, cycle = machine["Id"], dict(CycleT=machine["CycleT"], CycleQ=machine["CycleQ"])
        rows["Mach"].append({**machine, **MACHINE, "CycleOT": machine["CycleT"], "Img": PICTURE})
        rows["MTP1"].extend(dict(Id=f"{name}-{state}", ActPct=100) for state in states)
        standards = [(row["Id_Prod"], dict(CycleT=row["CycleT"], CycleQ=row["CycleQ"]))
                     for row in masters["Standards"] if row["Id_Mach"] == name]
        for product, values in standards + [(bad, cycle) for bad in bad_products]:
            rows["MTP2"].append(dict(Id=f"{name}-0-{product}-{STANDARDS_SINCE}", CycleOT=values["CycleT"], **values,
                                     ActPct=100, Opers=machine["Opers"]))
        if name.startswith("IM"):
            rows["CoMp"].extend(dict(Id=f"{name}-{kind}-{STANDARDS_SINCE}", Id_Unit="h", Seconds=3600, **limits)
                                for kind, limits in LIMITS.items())
            rows["CoPc"].extend(dict(Id=f"{name}-{kind}", Target1=50, Target2=0) for kind in LIMITS)
        if machine["Man"] == "0":
            continue  # people record what it makes
        # A counter and an on/off signal, which people may also enter by hand.
        for kind, item, counts, text in ((0, "C00", True, "Pieces"), (10, "X02", False, "On")):
            rows["Moni"].append(dict(MONITOR, Topic=name, Id_Mach=name, PType=kind, Item=item, SType=1 if counts else 2,
                                     Desc=text))
    rows["Moni"].append(dict(MONITOR, Id_Vendor=15, OpcServer="broker.example:1883", Topic="IM02", Item="press/2/temperature",
                             DCOM='{"value":"%1"}', Id_Mach="IM02", PType=4, SType=2, Desc="Oil temperature", Deadband=0.5))
    rows["Moni"].append(dict(MONITOR, Id_Vendor=12, OpcServer="press3.example", URL="opc.tcp://press3.example:4840",
                             Topic="IM03", Item="ns=2;s=Rejects", Id_Mach="IM03", PType=1, SType=1, Desc="Rejects", Trace=0))
    write_camera(rows)


def write_camera(rows):
    """The signal lamp of a press, as example-camera shows it: green has to be lit, and red dark."""
    number = len(rows["Moni"]) + 1
    rows["Moni"].append(dict(MONITOR, Id=number, Id_Vendor=5, Topic="IM02", Item="lamp", Id_Mach="IM02", PType=4, SType=2,
                             Desc="Press 2, lamp"))
    rows["Visi"] = [dict(Id_Moni=number, DriverIP="0", CapWidth=640, CapHeight=480, CapRate=500, ProWidth=160,
                         ProHeight=120)]
    lamp = dict(Id_Moni=number, x1=0.735, x2=0.83, AndOr=1)
    rows["Viar"] = [dict(lamp, Id="20240101080000AAB", y1=0.335, y2=0.435, LowGreat=1, Threshold=1400000),
                    dict(lamp, Id="20240101080000AAC", y1=0.1, y2=0.2, LowGreat=0, Threshold=2100000)]


def write_bad_products(masters, rows):
    """Whatever a machine makes can become scrap or need rework."""
    made = dict.fromkeys(row["Id_Prod"] for row in masters["Standards"])
    rows["PrPr"].extend(dict(Id_Prod1=bad["Id"], IO=1, Id_Prod2=good, Qt=1)
                        for bad in masters["Prod"] if bad["ProdType"] != "0" for good in made)


def write_people(masters, rows, passwords):
    for person in masters["Pers"]:
        name = person["Id"]
        rows["Pers"].append(dict(
            {key: value for key, value in person.items() if key not in ("Halls", "Job")}, Roles=role_mask(person["Roles"]),
            Pass=password_digest(passwords[name]) if name in passwords else "", Email01=f"{name.lower()}@example.com",
            Tooltips=1, MaxUnits=1, ScheduleFields=ORDER_COLUMNS + DUE_DATE * (person["Job"] == "planner"),
            OrderScheFields=1, Notify=1))
        write_links(masters, rows, "Pe", "Id_Pers", name, person["Halls"])


def write_dashboards(masters, rows):
    """Every dashboard has one report, and each terminal shows it for all of its machines."""
    for dashboard in masters["ReTa"]:
        number = dashboard["Id"]
        rows["ReFa"].append(dict(Id=number, Desc="Machines now", Id_Pers=dashboard["Id_Pers"], Font_size=14))
        rows["PeFV"].append(dict(Id_Refa=number, Order=1, Width=1245, Height=702, Id_Reta=number))
        rows["TaDe"].extend(dict(Id_Reta=number, Id_Devi=row["Id_Devi"], Id_Mach=row["Id_Mach"]) for row in rows["DeMa"])


def make_rows(passwords, now, days):
    masters = read_masters()
    rows = {table: [] for table in ("Mach", "MTP1", "MTP2", "CoMp", "CoPc", "Moni", "Pers", "Line", "Devi", "ReFa", "PeFV",
                                    "TaDe")}
    same = set(masters) - set(rows) - {"Standards"}
    rows.update({table: list(masters[table]) for table in sorted(same)})
    write_machines(masters, rows)
    write_bad_products(masters, rows)
    write_people(masters, rows, passwords)
    for area in masters["Line"]:
        members = [row["Id_Line2"] for row in masters["LiLi"] if row["Id_Line1"] == area["Id"]]
        members += [row["Id_Mach"] for row in masters["LiMa"] if row["Id_Line"] == area["Id"]]
        picture = dict(Img=PICTURE, ImgWidth=1200, ImgHeight=800) if picture_file(area["Id"]) else {}
        rows["Line"].append({**area, **AREA, **picture, "Alg": "+".join(f'"{member}"' for member in members)})
    for terminal in masters["Devi"]:
        rows["Devi"].append({key: value for key, value in terminal.items() if key != "Halls"})
        write_links(masters, rows, "De", "Id_Devi", terminal["Id"], terminal["Halls"])
    write_dashboards(masters, rows)
    machines = ",".join(row["Id"] for row in masters["Mach"])
    rows["CoPi"] = [dict(Id=code["Id"], Id_Process=machines) for code in masters["CoMi"]]
    rows["MaPr"] = [{**pair, **AREA} for pair in masters["MaPr"]]
    rows["TiUs"] = [dict(row, ActPct=100) for row in masters["TiUs"]]
    since = f"{now - timedelta(days=days):%Y%m%d}"
    rows["CAut"] = [dict(row, Active=1, WDays=127, ScheDate=since, ScheTime="0600") for row in masters["CAut"]]
    History(masters, rows, now, days).write()
    return rows


def literal(value):
    if isinstance(value, (int, float)):
        return repr(value)
    return "'" + value.replace("\\", "\\\\").replace("'", "''") + "'"


def insert_sql(table, records, prefix="z9"):
    columns = list(dict.fromkeys(column for record in records for column in record))
    values = ",\n".join(
        "(" + ",".join(literal(record[column]) if column in record else "DEFAULT" for column in columns) + ")"
        for record in records)
    return f"INSERT INTO {prefix}{table.lower()} (`{'`,`'.join(columns)}`) VALUES\n{values};\n"


def make_sql(passwords, now=None, days=8):
    before = datetime.now() - timedelta(seconds=1)  # what is recorded from now on comes later
    rows = make_rows(passwords, now or before, days)
    return "START TRANSACTION;\n" + "".join(insert_sql(*entry) for entry in rows.items()) + "COMMIT;\n"


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--days", type=int, default=8, help="days of history")
    parser.add_argument("--password", help="the same password for everybody; for tests")
    arguments = parser.parse_args()
    people = [row["Id"] for row in read_masters()["Pers"]] if arguments.password else []
    print(make_sql(dict.fromkeys(people, arguments.password), days=arguments.days))


if __name__ == "__main__":
    main()
