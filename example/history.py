"""Some days in the life of the example plant, up to now: states, orders, production, people, figures."""
import random
from datetime import datetime, timedelta

CENTRAL = "CENTRAL"
SIGNS = [f"{kind}{level}_Col" for kind in ("Ti", "Co") for level in range(3)]  # by level of responsibility

# What stands still at this moment, and for how many minutes; all other machines produce.
STANDING_NOW = {"IM04": ("FAI", 12), "DB02": ("MAT", 25), "AS03": ("SET", 9), "PK02": ("NORD", 190)}
# Stop, share, shortest and longest minutes.
STOPS = [("MICR", 40, 1, 3), ("SET", 12, 12, 35), ("MAT", 12, 4, 20), ("UPST", 8, 4, 15), ("OPER", 6, 5, 15),
         ("CLEA", 6, 8, 15), ("MECH", 6, 10, 50), ("TOOL", 5, 10, 40), ("ELEC", 3, 10, 40), ("FAI", 2, 5, 25)]

# Hours ago, event, author, addressee, machine, text. What is longer ago than the last ones was seen.
MESSAGES = [
    (44, 1, "TWEBER", "JKELLER", "DB01", "Brush of the second station is worn, please order."),
    (35, 100, "PNOVAK", "JKELLER", "IM02", "Oil under the clamping unit. Cleaned up, comes back after two hours."),
    (33, 101, "LMORENO", "JKELLER", "AS02", "Boxes for rotors could stand left of the press, saves ten steps."),
    (26, 1, "MRUIZ", "SHORVAT", "IM04", "Mould W-204 goes to the workshop after this order. They know."),
    (22, 1, "ERICCI", "PNOVAK", "PK01", "Labels were printed twice, the second roll is in the office."),
    (20, 26, "CENTRAL", "MRUIZ", "PK02", "The order is finished: 480 of 480 pieces."),
    (9, 1, "SHORVAT", "LMORENO", "AS01", "Please call me when the rotors are counted."),
    (8, 100, "TWEBER", "SHORVAT", "IM03",
     "Tool sticks when it opens. I greased the guides, but it needs a look before the night shift: the left pillar is "
     "scored about ten centimetres long. Until then I run it with 48 s a cycle."),
    (6, 102, "GCONTI", "JKELLER", "DB02", "Guard door closes only at the second try."),
    (5, 1, "SHORVAT", "JKELLER", "IM03", "Heater zone 3 was stuck on. Relay changed."),
    (3, 1, "ERICCI", "MRUIZ", "AS01", "The new rotors are within their limits, the order can go on."),
]
WAITING = 4  # of these


SECOND = timedelta(seconds=1)  # what is recorded at the end of a shift still belongs to it


def record_seconds(machine):
    """Counters record each quarter of an hour, people each hour."""
    return 3600 if machine["Man"] == "0" else 900


def seconds_a_piece(order):
    return float(order["CycleT"]) / float(order["CycleQ"])


def stamp(moment):
    return moment.strftime("%Y%m%d%H%M%S") if moment else ""


class History:
    """Fills `rows` (table -> list of records). Everything but the moment itself is the same on each run."""

    def __init__(self, masters, rows, now, days):
        self.masters, self.rows, self.now = masters, rows, now.replace(microsecond=0)
        self.begin = self.now - timedelta(days=days)
        self.types = {row["Id"]: int(row["TUType"]) for row in masters["TiUs"]}
        self.shifts = self.find_shifts()
        self.letters = 0
        self.order_number = 45000
        self.open_lots = []  # of granulate, which are in use
        self.figures = {}

    def write(self):
        for machine in self.masters["Mach"]:
            chance = random.Random(machine["Id"])
            periods = self.write_states(machine, chance)
            orders = self.write_orders(machine, periods, chance)
            records = self.write_production(machine, periods, orders, chance)
            self.finish_orders(machine, orders, records)
            self.write_live_state(machine, periods, orders, records)
            self.write_figures(machine, periods, records)
        self.write_consumption()
        self.write_stock()
        self.write_area_figures()
        self.write_people()
        self.write_planned_people()
        self.write_messages()
        self.write_inspections()
        self.write_plan()
        self.write_measures()

    def add(self, table, **values):
        self.rows.setdefault(table, []).append(values)
        return values

    def record_id(self, moment):
        letters = "".join(chr(65 + self.letters // power % 26) for power in (676, 26, 1))
        self.letters += 1
        return stamp(moment) + letters + CENTRAL

    def operator_at(self, moment):
        """Who works in hall 2, where people count."""
        shift = next(shift for begin, end, shift in self.shifts if begin <= moment < end)
        team = next(row["Id"] for row in self.masters["Team"] if row["Id_Shift"] == shift)
        members = [row["Id_Pers"] for row in self.masters["TePe"] if row["Id_Team"] == team]
        return next(row["Id"] for row in self.masters["Pers"] if row["Halls"] == "HALL2" and row["Id"] in members)

    def find_shifts(self):
        """(begin, end, shift) of every shift since the first day, the running one last."""
        found = []
        day = self.begin.replace(hour=0, minute=0, second=0) - timedelta(days=1)
        while day <= self.now:
            for shift in self.masters["Shif"]:
                begin, end = (datetime.combine(day, datetime.strptime(shift[key], "%H:%M").time())
                              for key in ("TimeStart", "TimeEnd"))
                if end <= begin:
                    end += timedelta(days=1)
                if end > self.begin and begin <= self.now:
                    found.append((begin, end, shift["Id"]))
            day += timedelta(days=1)
        return sorted(found)

    def write_states(self, machine, chance):
        """[begin, end, state] touching end to start; the last one is open and has no end."""
        state, minutes = STANDING_NOW.get(machine["Id"], ("PRO", chance.randint(8, 50)))
        last = self.now - timedelta(minutes=minutes)
        periods, moment, producing = [], self.begin, True
        while moment < last:
            if producing:
                name, seconds = "PRO", chance.randint(1500, 6600)
            else:
                name, _, shortest, longest = chance.choices(STOPS, [stop[1] for stop in STOPS])[0]
                seconds = chance.randint(shortest * 60, longest * 60)
            end = min(moment + timedelta(seconds=seconds), last)
            periods.append([moment, end, name])
            moment, producing = end, not producing
        if periods and periods[-1][2] == state:
            last = periods.pop()[0]
        periods.append([last, None, state])
        for begin, end, name in periods:
            self.add("TSTU", Id=self.record_id(begin), MachDate=machine["Id"] + stamp(begin), Id_TU=name,
                     EndTime=stamp(end), Secs=int((end - begin).total_seconds()) if end else 0,
                     Id_Author=CENTRAL, Created=stamp(begin))
        return periods

    def write_orders(self, machine, periods, chance):
        """Orders one after the other up to now, and two that wait. Quantities follow in finish_orders."""
        products = [row for row in self.masters["Standards"] if row["Id_Mach"] == machine["Id"]]
        area = next(row["Id_Line"] for row in self.masters["LiMa"] if row["Id_Mach"] == machine["Id"])
        idle_since = periods[-1][0] if self.types[periods[-1][2]] == 4 else None
        begin, orders = self.begin, []
        while begin < (idle_since or self.now) + timedelta(days=2):
            standard = chance.choice(products)
            end = begin + timedelta(hours=chance.randint(14, 30))
            if idle_since and begin < idle_since < end:
                end = idle_since
            self.order_number += 1
            hours = (end - begin).total_seconds() * 0.8
            order = dict(Id=self.record_id(begin), MachDate=machine["Id"] + stamp(begin),
                         OrderId=f"{self.order_number}-10", Id_Line=area, Id_Prod=standard["Id_Prod"], QT=0,
                         Target=round(hours * float(standard["CycleQ"]) / float(standard["CycleT"]), -1),
                         CycleT=standard["CycleT"], CycleQ=standard["CycleQ"], SetupTime=1200,
                         DueDate=stamp(end + timedelta(hours=12)), Id_Author="MRUIZ",
                         Created=stamp(begin - timedelta(days=2)))
            orders.append((begin, end, order))
            begin = self.now + timedelta(hours=2) if end == idle_since else end
        return orders

    def write_plan(self):
        """Orders that nobody has released yet, three of them linked by a route, and others that were stopped."""
        self.add("Rout", Id="HOUS100", Desc="Mould on two machines, then deburr", Id_Prod="HOUS100")
        begin = (self.now + timedelta(days=4)).replace(hour=6, minute=0, second=0, microsecond=0)
        self.order_number += 1
        number, former = self.order_number, None
        steps = (("IM01", "First half", 10, 50), ("IM02", "Second half", 10, 50), ("DB01", "Deburr", 20, 100))
        for place, (machine, text, step, share) in enumerate(steps):
            order = self.plan_order(machine, "HOUS100", f"{number}-{10 * (place + 1)}", begin + timedelta(hours=10 * place),
                                    Comment=text, WBS=f"1.{place + 1}")
            for table, owner in (("Rous", "HOUS100"), ("Rost", order["Id"])):
                self.add(table, Id=self.record_id(self.now), Id2=owner, Step=step, Id_Mach=machine, Desc=text,
                         Workload=share, CycleT=order["CycleT"], CycleQ=order["CycleQ"])
            if former:
                self.add("Scsc", Id_Sche=order["Id"], Id_Pred=former["Id"], Type=1)
            former = order
        late = dict(DueDate=stamp(begin + timedelta(hours=2)), Comment="Will be late", WBS="2")
        others = (("IM03", "HOUS150", 0, late), ("PK01", "BOX100", 0, dict(Recurring=1, DueDateCalc=1, WBS="3")),
                  ("AS01", "ROTOR60", 3, {}), ("AS02", "PUMP100", 4, {}), ("AS03", "PUMP150", 6, {}))
        for machine, product, status, values in others:
            self.order_number += 1
            self.plan_order(machine, product, f"{self.order_number}-10", begin, status, **values)

    def plan_order(self, machine, product, order_id, begin, status=0, **values):
        standard = next(row for row in self.masters["Standards"] if (row["Id_Mach"], row["Id_Prod"]) == (machine, product))
        area = next(row["Id_Line"] for row in self.masters["LiMa"] if row["Id_Mach"] == machine)
        seconds = 8 * 3600
        target = round(seconds * float(standard["CycleQ"]) / float(standard["CycleT"]))
        started = self.now - timedelta(days=1, hours=2)
        order = dict(Id=self.record_id(begin), MachDate=machine + stamp(begin), OrderId=order_id, Id_Line=area,
                     Id_Prod=product, QT=0, Target=target, CycleT=standard["CycleT"], CycleQ=standard["CycleQ"],
                     Status=status, Esti=seconds, EstiDateTime=stamp(begin + timedelta(seconds=seconds)),
                     DueDate=stamp(begin + timedelta(days=3)), Id_Author="MRUIZ", Created=stamp(self.now - timedelta(days=2)))
        if status in (3, 4):
            stopped = started + timedelta(minutes=20)
            order.update(Started=stamp(started), Ended=stamp(stopped))
            for step, moment in ((2, started), (status, stopped)):
                self.add("Scst", Id=self.record_id(moment), Id2=order["Id"], Id_Mach=machine, Status=step,
                         Id_Author="JKELLER", Created=stamp(moment), DueDate=order["DueDate"])
        order.update(values)
        return self.add("Sche", **order)

    def write_production(self, machine, periods, orders, chance):
        records = []
        for begin, end, state in periods:
            if self.types[state] != 0:
                continue
            end = end or self.now
            while begin < end:
                shift_end = next(last - SECOND for _, last, _ in self.shifts if begin < last - SECOND)
                until = min(begin + timedelta(seconds=record_seconds(machine)), end, shift_end)
                order = next(order for first, last, order in orders if first <= begin < last)
                quantity = round((until - begin).total_seconds() / seconds_a_piece(order) * chance.uniform(0.88, 1))
                self.add_record(records, machine, until, order, order["Id_Prod"], quantity)
                if chance.random() < 0.12:
                    self.add_record(records, machine, until, order, "SCRAP", chance.randint(1, 4))
                begin = until
        return records

    def add_record(self, records, machine, moment, order, product, quantity):
        if quantity:
            author = CENTRAL if machine["Man"] != "0" else self.operator_at(moment)
            record = self.add(
                "TSPR", Id=self.record_id(moment), MachDate=machine["Id"] + stamp(moment), PN=order["OrderId"],
                Id_Prod=product, QA=quantity, QT=quantity, Id_Author=author, Created=stamp(moment))
            records.append((moment, order, record))
            self.write_fields(record, product, order, {"LOT", "COLOUR"})
            if self.now - moment < timedelta(days=1):
                self.write_materials(record, product, order, quantity, quantity)

    def write_materials(self, owner, product, order, quantity, target):
        """What went into a production, or is planned for an order, and of which lot."""
        for relation in self.masters["PrPr"]:
            if relation["Id_Prod1"] == product:
                part = float(relation["Qt"])
                used = self.add("TSIO", Id=self.record_id(self.now), MachDate=owner["MachDate"], Id2=owner["Id"], IO=1,
                                Id_Prod=relation["Id_Prod2"], QT=round(quantity * part, 3), Target=round(target * part, 3),
                                Id_Author=owner["Id_Author"], Created=owner["Created"])
                if relation["Id_Prod2"] == "PA66":  # nobody knows from which lots the housings of pumps were
                    self.write_fields(used, "PA66", order, {"LOT"})

    def write_stock(self):
        """Some of each product, and granulate in the lots that running orders use."""
        for product in self.masters["Prod"]:
            if product["ProdType"] != "0":
                continue
            lots = self.open_lots[-3:] if product["Id"] == "PA66" else [""]
            for number, lot in enumerate(lots, 1):
                stock = self.add("TSST", Id=f"{product['Id']}-{number}", DateTime=stamp(self.now), Id_Prod=product["Id"],
                                 QT=round(float(product["MinStock"]) * (1.5 + number % 3 / 4)), Alive=1)
                if lot:
                    self.add("PrFi", Id=f"{stock['Id']}-LOT", Id2=stock["Id"], Id_Field=f"{product['Id']}-LOT", Val=lot,
                             Id_Author=CENTRAL, Created=stamp(self.now))

    def write_fields(self, owner, product, order, variables):
        """What was entered for an order or a production; every order has material of its own."""
        number = int(order["OrderId"].split("-")[0])
        dried = datetime.strptime(order["Created"], "%Y%m%d%H%M%S").replace(hour=0, minute=0, second=0)
        values = dict(LOT=f"PA{number % 900 + 100}", COLOUR=("black", "blue", "grey")[number % 3], DRIED=stamp(dried),
                      MOISTURE=f"0.{number % 9 + 10}%")
        for field in self.masters["ProF"]:
            if field["Id2"] == product and field["Var"] in variables:
                self.add("PrFi", Id=f"{owner['Id']}-{field['Order']}", MachDate=owner["MachDate"], Id2=owner["Id"],
                         Id_Field=field["Id"], Val=values.get(field["Var"], field["Values"]), Id_Author=CENTRAL,
                         Created=owner["Created"])
                if product == "PA66" and values["LOT"] not in self.open_lots:
                    self.open_lots.append(values["LOT"])

    def finish_orders(self, machine, orders, records):
        for begin, end, order in orders:
            made = [record for _, owner, record in records if owner is order]
            scrap = sum(record["QT"] for record in made if record["Id_Prod"] == "SCRAP")
            good = sum(record["QT"] for record in made) - scrap
            status = 5 if end <= self.now else 2 if begin <= self.now else 1
            remaining = order["SetupTime"] + max(order["Target"] - good, 0) * seconds_a_piece(order)
            order.update(QT=good - scrap, Status=status, Started=stamp(begin) if status > 1 else "",
                         Ended=stamp(end) if status == 5 else "", Esti=0 if status == 5 else int(remaining),
                         EstiDateTime=stamp(end if status == 5 else
                                            max(begin, self.now) + timedelta(seconds=remaining)))
            self.add("Sche", **order)
            self.write_fields(order, order["Id_Prod"], order, {"LOT", "COLOUR", "DRIED", "MOISTURE", "WEIGHT"})
            if status != 5:
                self.write_materials(order, order["Id_Prod"], order, 0, order["Target"])
            steps = [(2, begin, good, scrap), (5, end, 0, 0)][:{1: 0, 2: 1, 5: 2}[status]]
            for step, moment, quantity, waste in steps:
                self.add("Scst", Id=self.record_id(moment), Id2=order["Id"], Id_Mach=machine["Id"], Status=step,
                         Qt=quantity, Qt_Scrap=waste, Id_Author="JKELLER", Created=stamp(moment),
                         DueDate=order["DueDate"])

    def write_live_state(self, machine, periods, orders, records):
        since, _, state = periods[-1]
        producing = max(begin for begin, _, name in periods if self.types[name] == 0)
        moment, order, record = [entry for entry in records if entry[2]["Id_Prod"] != "SCRAP"][-1]
        order_since = stamp(next(begin for begin, _, candidate in orders if candidate is order))
        running = self.types[state] == 0
        self.add("Macs", Id=machine["Id"], Id_TU=state, Id_TUSince=stamp(since), TUTypeCurrent=self.types[state],
                 Id_TU_Prod="PRO", Id_TU_ProdSince=stamp(producing), PN=order["OrderId"], PNSince=order_since,
                 Id_Prod=order["Id_Prod"], Id_ProdSince=order_since, CycleT=order["CycleT"],
                 CycleQ=order["CycleQ"], AvgCycleT=order["CycleT"], AvgCycleQ=order["CycleQ"],
                 NextPiece=stamp(moment + timedelta(seconds=record_seconds(machine))) if running else "",
                 LastResultId=record["Id"], LastResultWhen=stamp(moment),
                 **{f"Ti{level}_Col": 7 if state == "FAI" else 0 for level in range(3)})

    def write_consumption(self):
        """Moulders count electricity each half hour, and people read the water meter at the end of a shift. Two took
        too much for an hour: why is known of one, the other one still does."""
        hour, half = timedelta(hours=1), timedelta(minutes=30)
        peaks = {"IM01": (self.now - 5 * hour, self.now - 4 * hour), "IM03": (max(self.now - 2 * hour, self.shifts[-1][0]), None)}
        for state in self.rows["Macs"]:
            machine = state["Id"]
            if not any(row["Id"].startswith(machine + "-") for row in self.rows["CoMp"]):
                continue
            chance = random.Random(machine + "-POWER")
            since, until = peaks.get(machine, (self.now, self.now))
            moment = self.begin.replace(minute=0, second=1)
            while moment + half < self.now:
                moment += half
                is_peak = since + half / 2 < moment <= (until or self.now) + half / 2
                rate = chance.uniform(25, 27.5) if is_peak else chance.uniform(15, 17.6)
                self.add_consumption(machine, moment, "POWER", round(rate / 2, 1), CENTRAL)
            for _, end, _ in self.shifts[:-1]:
                if end > self.begin:
                    moment = end - half / 3
                    self.add_consumption(machine, moment, "WATER", chance.randint(1500, 1740), self.operator_at(moment))
            if since < self.now:
                # Issues follow one another without a gap.
                issues = [(since, until, "HEATER"), (until, None, "0")] if until else [(since, None, "FAI")]
                for begin, end, issue in issues:
                    self.add("TsTc", Id=self.record_id(begin), MachDate=machine + stamp(begin), Id_CoTy="POWER",
                             Id_ComI=issue, EndTime=stamp(end), Id_Author=CENTRAL,
                             Secs=int((end - begin).total_seconds()) if end else 0, Created=stamp(begin))
                state.update({f"Co{level}_Col": 0 if until else 7 for level in range(3)})

    def add_consumption(self, machine, moment, kind, quantity, author):
        self.add("TsCo", Id=self.record_id(moment), MachDate=machine + stamp(moment), Cons=quantity, Id_CoTy=kind,
                 Id_Author=author, Created=stamp(moment))

    def slots(self):
        """Begin of the current shift and of each configured period, shortest first."""
        shift = self.shifts[-1][0]
        yield shift
        for period in sorted(self.masters["Peri"], key=lambda row: (int(row["Min"]), row["Id"])):
            if period["Nat"] == "1":
                yield self.now - timedelta(minutes=int(period["Min"]))
            else:
                day = shift if shift.hour >= 6 else shift - timedelta(days=1)
                back = day.weekday() if int(period["Min"]) >= 10080 else 0
                yield day.replace(hour=6, minute=0) - timedelta(days=back)

    def write_figures(self, machine, periods, records):
        oee = dict(Id=machine["Id"], OEELastUpdate=stamp(self.now))
        cost = dict(Id=machine["Id"], OCELastUpdate=stamp(self.now))
        failures = dict(Id=machine["Id"], MTBFLastUpdate=stamp(self.now))
        for slot, begin in enumerate(self.slots()):
            seconds, stops = [0.0] * 5, 0
            for first, last, state in periods:
                overlap = ((last or self.now) - max(first, begin)).total_seconds()
                if overlap > 0:
                    seconds[self.types[state]] += overlap
                    stops += self.types[state] == 3
            made = [(record["Id_Prod"], record["QT"] * min((moment - begin).total_seconds() / record_seconds(machine), 1),
                     seconds_a_piece(order)) for moment, order, record in records if moment > begin]
            pieces = sum(quantity for _, quantity, _ in made)
            good = sum(quantity for product, quantity, _ in made if product != "SCRAP")
            base = sum(seconds[:4])
            needed = sum(quantity * pace for _, quantity, pace in made)
            factors = dict(A=seconds[0] / base if base else 0,
                           O=seconds[0] / (base - seconds[2]) if base > seconds[2] else 0,
                           P=needed / seconds[0] if seconds[0] else 0, Q=good / pieces if pieces else 0)
            oee[f"OEE{slot}TT"] = base
            oee.update({f"OEE{slot}{name}": round(value, 4) for name, value in factors.items()})
            cost[f"OCE{slot}"] = 100
            cost[f"OPCE{slot}"] = round(100 * factors["A"] * factors["P"] * factors["Q"], 2)
            failures[f"MTBFQ{slot}"] = stops
            failures[f"MTBF{slot}"] = int((base - seconds[3]) / 60 / stops) if stops else 0
            failures[f"MTTR{slot}"] = int(seconds[3] / 60 / stops) if stops else 0
        self.figures[machine["Id"]] = self.add("OEEs", **oee)
        self.add("OCEs", **cost)
        self.add("MTB2", **failures)

    def write_area_figures(self):
        for area in self.masters["Line"]:
            members = self.machines_of(area["Id"])
            figures = [self.figures[machine] for machine in members]
            total = dict(Id=area["Id"], OEELastUpdate=stamp(self.now))
            for column in figures[0]:
                if column.startswith("OEE") and column[3].isdigit():
                    base = f"OEE{column[3]}TT"
                    weight = sum(row[base] for row in figures)
                    total[column] = (weight if column == base else
                                     round(sum(row[column] * row[base] for row in figures) / (weight or 1), 4))
            self.add("OEEL", **total)
            states = [row for row in self.rows["Macs"] if row["Id"] in members]
            self.add("LinS", Id_Line=area["Id"], **{sign: max(row.get(sign, 0) for row in states)
                                                    for sign in SIGNS})

    def machines_of(self, area):
        inner = [row["Id_Line2"] for row in self.masters["LiLi"] if row["Id_Line1"] == area]
        own = [row["Id_Mach"] for row in self.masters["LiMa"] if row["Id_Line"] == area]
        return own + [machine for line in inner for machine in self.machines_of(line)]

    def write_people(self):
        """The operators of each shift's team clock in on the machines of their hall, and out at its end."""
        people = {row["Id"]: row for row in self.masters["Pers"]}
        for begin, end, shift in self.shifts:
            team = next(row["Id"] for row in self.masters["Team"] if row["Id_Shift"] == shift)
            members = [row["Id_Pers"] for row in self.masters["TePe"] if row["Id_Team"] == team]
            for person in members:
                if "," in people[person]["Halls"]:
                    continue  # shift leaders are not bound to machines
                machines = self.machines_of(people[person]["Halls"])
                for moment, inside in ((begin, True), (end, False)):
                    if not self.begin <= moment <= self.now:
                        continue
                    moment += timedelta(seconds=0 if inside else -1)
                    for machine in machines:
                        common = dict(MachDate=machine + stamp(moment), Id_Author=person, Created=stamp(moment))
                        self.add("TsPe", Id=self.record_id(moment), Id_Pers=person, **common,
                                 InOut=round(1 / len(machines), 2) if inside else 0,
                                 OperNames=person if inside else "")
                        self.add("TsTe", Id=self.record_id(moment), Id_Team=team, **common, InOut=int(inside))

    def write_planned_people(self):
        """Who is to work on which machine in the next shift."""
        begin = self.shifts[-1][1]
        shift = next(row["Id"] for row in self.masters["Shif"] if row["TimeStart"] == begin.strftime("%H:%M"))
        team = next(row["Id"] for row in self.masters["Team"] if row["Id_Shift"] == shift)
        members = [row["Id_Pers"] for row in self.masters["TePe"] if row["Id_Team"] == team]
        for person, machine in zip(members, self.masters["Mach"]):
            self.add("TsPF", Id=self.record_id(self.now), MachDate=machine["Id"] + stamp(begin), Id_Pers=person,
                     InOut=1, OperNames=person, Id_Author=members[0], Created=stamp(self.now))

    def write_messages(self):
        """Comments on the longer failures of the last two days, and what people tell each other."""
        texts = {"MECH": "Ejector was stuck, freed and greased.", "TOOL": "Mould insert changed.",
                 "ELEC": "Sensor cable replaced."}
        recent = stamp(self.now - timedelta(days=2))
        for stop in self.rows["TSTU"]:
            if stop["Id_TU"] not in texts or stop["Created"] < recent or stop["Secs"] < 900:
                continue
            machine = stop["MachDate"][:-14]
            responsible = next(row["Resps"] for row in self.masters["Mach"] if row["Id"] == machine).split(",")[0]
            message = self.record_id(self.now)
            self.add("Regi", Id=message, DestinationType=0, Destination=responsible, DateTime=stop["Created"],
                     Created=stop["EndTime"], Level=1, Id_Devi="TERM1", Id_Author="ERICCI", Id_Mach=machine,
                     Subject=texts[stop["Id_TU"]], Link="TSTU" + stop["Id"],
                     Viewed=stop["EndTime"], Id_Pers_Viewed=responsible)
            stop["Link"] = "Regi" + message

        for number, (hours, event, author, receiver, machine, text) in enumerate(MESSAGES):
            waits = number >= len(MESSAGES) - WAITING
            written = self.write_message(self.now - timedelta(hours=hours), event, author, receiver, machine, text,
                                         seen=not waits, PopUp=int(waits and event >= 100))
            if receiver == "LMORENO":
                self.write_message(self.now - timedelta(hours=hours - 1), 1, receiver, author, machine,
                                   "They are: 212, two boxes and twelve pieces.", Link="Regi" + written["Id"])
        self.write_recommendations()

    def write_message(self, moment, event, author, receiver, machine, text, seen=True, **more):
        seen_at = stamp(moment + timedelta(minutes=12)) if seen else ""
        return self.add("Regi", Id=self.record_id(moment), DestinationType=0, Destination=receiver, DateTime=stamp(moment),
                        Created=stamp(moment), Level=event, Id_Devi="CENTRAL" if author == CENTRAL else "TERM1",
                        Id_Author=author, Id_Mach=machine, Subject=text, Viewed=seen_at,
                        Id_Pers_Viewed=receiver if seen else "", **more)

    def write_recommendations(self):
        """One of each kind: on a stop that goes on, on one that was shorter than the last of its kind, and longer."""
        found = {}
        last = {}
        for stop in self.rows["TSTU"]:
            machine = stop["MachDate"][:-14]
            before = last.get((machine, stop["Id_TU"]))
            last[machine, stop["Id_TU"]] = stop["Secs"] or before
            if self.types[stop["Id_TU"]] not in (1, 3) or not before or before == stop["Secs"]:
                continue
            found[20 if not stop["Secs"] else 21 if stop["Secs"] < before else 22] = (stop, before)
        for kind, (stop, before) in sorted(found.items()):
            was, took = (f"{seconds // 60}'{seconds % 60:02}''" for seconds in (before, stop["Secs"]))
            part = abs(stop["Secs"] / before - 1) * 100
            text = {20: f"The last stop of this kind took {before // 60} min {before % 60} s.",
                    21: f"Well done: this stop took {took} instead of {was} last time, {part:.1f} % less.",
                    22: f"This stop took {took} instead of {was} last time, {part:.1f} % more."}[kind]
            moment = datetime.strptime(stop["EndTime"] or stop["MachDate"][-14:], "%Y%m%d%H%M%S")
            self.write_message(moment, kind, CENTRAL, "SHORVAT", stop["MachDate"][:-14], text, Link="TSTU" + stop["Id"])

    def write_inspections(self):
        """Each task was done whenever it was due; a few went another way."""
        done, remarks, not_ok, lapsed = 1, 2, 3, 5
        others = {("IM01-WEIGH", 7): remarks, ("IM01-WEIGH", 4): not_ok, ("IM01-FIRST", 1): lapsed,
                  ("IM01-WEIGH", 1): 0}  # late
        for task in self.masters["CAut"]:
            machine = task["Id"].split("-")[0]
            for number, due in enumerate(self.inspection_times(task, machine)):
                status = others.get((task["Id"], number), done if due < self.now - timedelta(minutes=6) else 0)
                worked = stamp(due + timedelta(minutes=4)) if status in (done, remarks, not_ok) else ""
                control = self.add(
                    "Ctrl", Id=self.record_id(due), MachDate=machine + stamp(due), Status=status, Id_Task=task["Id"],
                    Started=worked, Ended=worked if status == done else "", Id_Perf="ERICCI" if worked else "",
                    Id_Author=CENTRAL, Created=stamp(due))
                if worked:
                    self.write_results(control, is_good=status != not_ok)

    def inspection_times(self, task, machine):
        """The latest first: when its orders began, or every two hours of the last day."""
        if task["Events"] == "0":
            return [self.now - timedelta(hours=hours, minutes=5) for hours in range(0, 26, 2)]
        started = [order["Started"] for order in self.rows["Sche"] if order["MachDate"][:-14] == machine and order["Started"]]
        return [datetime.strptime(moment, "%Y%m%d%H%M%S") for moment in sorted(started, reverse=True)]

    def write_results(self, control, is_good):
        """The answers of an inspection; what was not good shows in the last one."""
        chance = random.Random(control["MachDate"])
        fields = [field for field in self.masters["CAuF"] if field["Id2"] == control["Id_Task"]]
        for field in fields:
            kind = field["Var"].rstrip("12345")
            answer = dict(BORE=f"{chance.gauss(24, 0.02):.2f}", SURFACE="as the sample", WEIGHT=f"{chance.gauss(148, 0.5):.1f}")[kind]
            if not is_good and field is fields[-1]:
                answer = dict(SURFACE="scratched", WEIGHT="150.8")[kind]
            self.add("CtFi", Id=f"{control['Id']}-{field['Order']}", MachDate=control["MachDate"], Id2=control["Id"],
                     Id_Field=field["Id"], Val=answer, Id_Author="ERICCI", Created=control["Started"])

    def write_measures(self):
        """Samples of what a machine makes now: two lie outside the limits, and once nobody measured for a while.
        One measure is due again."""
        due = max(self.now - timedelta(minutes=4), self.shifts[-1][0])
        self.add("SPCa", Id=self.record_id(due), DateTime=stamp(due), Type=9, Id_Proc="IM03", Id_Prod="HOUS150",
                 Id_Prog="DIM", Id_Meas="D1", Viewed=1, Done=0)
        for machine in sorted({row["Id_Mach"] for row in self.masters["Meas"]}):
            product = next(row["Id_Prod"] for row in self.rows["Macs"] if row["Id"] == machine)
            made = [row for row in self.rows["TSPR"] if row["MachDate"][:-14] == machine and row["Id_Prod"] == product]
            taken = made[:-46:-1]  # newest first
            missed = taken[6:9]
            del taken[6:9]
            for measure in self.masters["Meas"]:
                if measure["Id"].startswith(product + "-") and measure["Id_Mach"] == machine:
                    key = f"{machine}-{measure['Id'][:-15]}"
                    last = due - timedelta(minutes=int(measure["Every"])) if key == "IM03-HOUS150-DIM-D1" else self.now
                    self.write_samples(key, measure, [row for row in taken if row["Created"] <= stamp(last)])
                    if missed:
                        self.add("Regi", Id=self.record_id(self.now), Destination="SHORVAT", DateTime=missed[-1]["Created"],
                                 Created=missed[0]["Created"], Level=9, Id_Devi="TERM2", Id_Author="SHORVAT",
                                 Id_Mach=machine, Subject=f"{key}: The ruler was being calibrated.",
                                 Viewed=missed[0]["Created"], Id_Pers_Viewed="SHORVAT")

    def write_samples(self, key, measure, productions):
        chance = random.Random(key)
        middle, spread = (float(measure["UCL"]) + float(measure["LCL"])) / 2, float(measure["UCL"]) - float(measure["LCL"])
        drift = 0 if measure["Id"].split("-")[2] == "BACK" else -0.2
        decimals = len(measure["Res"].partition(".")[2])
        for number, production in enumerate(productions):
            outside = {3: 0.9, 13: -0.65}.get(number, 0) if drift == 0 else 0
            first = self.record_id(self.now)
            for value in range(int(measure["SizeSb"])):
                self.add("SPCD", Id=self.record_id(self.now) if value else first, Id2=f"{key}-{production['Created']}",
                         SubGroup=first, Id_Author="SHORVAT", PN=production["PN"], Id_Issue="WEAR" if number == 13 and outside else "",
                         Value=round(middle + spread * (drift + outside + chance.gauss(0, 0.3)), decimals))
