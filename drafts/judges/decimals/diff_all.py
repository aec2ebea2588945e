"""differences.py OLD NEW [SCENE]: compares the answers in two folders. Prints a table of all operators, then some
differences. With SCENE, the new ones are about scenes that were described otherwise (Description.h): then solutions may
come in another order, curves may run back, and lengths may have grown with the scene."""
import collections
import os
import re
import sys

# Scenes that change what these families are about.
LEFT_OUT = {('nurbs', 'recognition'): 'it tells what a shape is', ('nurbs', 'extension'): 'each kind grows in its way',
            ('nurbs', 'approximation'): 'NURBS stay what they are', ('nurbs', 'curve_tools'): 'copies keep the kind',
            ('nurbs', 'analysis'): 'curvatures are less exact'}
SHOWN = 300           # differences of each operator that are printed whole
LENGTHS = 2e-3      # numbers may differ by two resolutions, and by a millionth of their size
SLOWER = 1.2        # longer in all by this factor (with SCENE: 3), and by more than this:
NOTICED = 0.5       # seconds
SCALE = 1024        # of scaled scenes

scene = sys.argv[3] if len(sys.argv) > 3 else ''
if scene:
    LENGTHS = 6e-3  # what ends where two surfaces touch may end three resolutions earlier, on both sides
    SLOWER = 1e9 if 'nurbs' in scene else 3
# What a number of the new answers may be divided by: it may be a length, an area, a curvature ...
units = [SCALE ** power for power in (0, 1, 2, 3, 4, 5, -1, -2)] if 'scaled' in scene else [1]


def read(folder):
    """All questions with their answers and times. One without answer ended its program."""
    answers = {}
    for name in os.listdir(folder):
        with open(os.path.join(folder, name), errors='replace') as lines:
            for line in lines:
                question, *rest = line.rstrip('\n').split('|')
                time, answer = rest if len(rest) == 2 else ('0', 'CRASHED')
                answers[question] = answer.split(), float(time)
    return answers


# Parameters that run back are negative, and so are signs that depend on the sense of a curve or a normal.
has_free_signs = any(name in scene for name in ('reversed', 'exchanged', 'flipped'))


def is_same_word(a, b):
    if has_free_signs:
        a, b = a.lstrip('-'), b.lstrip('-')
    if a == b or b == '*':
        return True
    b, _, share = b.partition('@')  # of the number, by which it may differ
    if '.' not in a or '.' not in b:
        return False
    try:
        return any(abs(float(a) - float(b) / unit) <= LENGTHS + float(share or 1e-6) * abs(float(a)) for unit in units)
    except ValueError:
        return False


def size(word):
    try:
        return abs(float(word))
    except ValueError:
        return float('inf')


def drop_brackets(words):
    """What stands in them depends on where closed shapes begin."""
    return re.sub(r'\[.*?\]', '', ' '.join(words)).split()


def is_same(old, new):
    if 'seam' in scene:
        old, new = drop_brackets(old), drop_brackets(new)
    if len(old) != len(new):
        return False
    if all(map(is_same_word, old, new)):
        return True
    if not scene:
        return False
    return len(pair(old, new)) == len(old)


def pair(old, new):
    """Gives as many words as possible a partner of their own: {rank of the new word: rank of the old one}."""
    fitting = [[j for j, b in enumerate(new) if is_same_word(a, b)] for a in old]
    partners = {}

    def find_partner(i, tried):
        for j in fitting[i]:
            if j not in tried:
                tried.add(j)
                if j not in partners or find_partner(partners[j], tried):
                    partners[j] = i
                    return True
        return False

    for i in range(len(old)):
        find_partner(i, set())
    return partners


for name, family in LEFT_OUT:
    if name in scene and family == os.path.basename(sys.argv[1].rstrip('/')):
        print(f'left out: {LEFT_OUT[name, family]}')
        sys.exit()

old, new = read(sys.argv[1]), read(sys.argv[2])
differences = collections.defaultdict(list)
times = collections.defaultdict(lambda: [0, 0, 0, 0, 0])  # questions, seconds and the longest, old and new
for question in sorted(old.keys() | new.keys()):
    operator = question.split()[0]
    (a, old_time), (b, new_time) = (answers.get(question, (['NOT', 'ASKED'], 0)) for answers in (old, new))
    if b and b[-1] == 'left-out':
        b = b[:-1]
        a = a[:len(b)]
    if not is_same(a, b):
        differences[operator].append((question, a, b))
    row = times[operator]
    row[0] += 1
    row[1], row[2] = row[1] + old_time, row[2] + new_time
    row[3], row[4] = max(row[3], old_time), max(row[4], new_time)

print(f'{"operator":30}{"questions":>10}{"differ":>8}{"seconds":>18}{"longest":>18}')
for operator, (asked, *seconds) in times.items():
    is_slower = any(b > SLOWER * a and b > a + NOTICED for a, b in (seconds[:2], seconds[2:]))
    print(f'{operator:30}{asked:10}{len(differences[operator]):8}'
          f'{seconds[0]:9.2f}{seconds[1]:9.2f}{seconds[2]:9.2f}{seconds[3]:9.2f}{"  SLOWER" if is_slower else ""}')
for operator, found in differences.items():
    for question, a, b in found[:SHOWN]:
        print(f'\n{question}\n  old: {" ".join(a)[:400]}\n  new: {" ".join(b)[:400]}')
