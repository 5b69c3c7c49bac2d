#!/usr/bin/env python3
"""recordClasses.py OUTPUT HEADER...: lists every class that says which table it belongs to, for ColumnsTest."""
import re
import sys

output, headers = sys.argv[1], sys.argv[2:]
includes, classes = [], []
for header in headers:
    name, is_template, after_template, templates = None, False, False, set()
    for line in open(header, encoding="utf8"):
        begins = re.match(r"\s*(?:struct|class) (\w+)[^;]*$", line)
        alias = re.match(r"using (\w+) = (\w+)<", line)
        if begins:
            name, is_template = begins[1], after_template
        elif "static constexpr const char *table" in line:
            includes.append(f'#include "{header}"')
            if is_template:
                templates.add(name)
            else:
                classes.append(name)
        elif alias and alias[2] in templates:
            classes.append(alias[1])
        after_template = line.startswith("template")
text = "\n".join(dict.fromkeys(includes)) + f"\n\nusing Records = testing::Types<{', '.join(classes)}>;\n"
with open(output, "w", encoding="utf8") as file:
    file.write(text)
