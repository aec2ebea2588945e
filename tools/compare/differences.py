"""differences.py OLD NEW: compares the answers in two folders. Prints a table of all operators, then some differences."""
import collections
import os
import sys

SHOWN = 3           # differences of each operator that are printed whole
LENGTHS = 2e-3      # numbers may differ by two resolutions, and by a millionth of their size
SLOWER = 1.2        # longer in all by this factor, and by more than this:
NOTICED = 0.5       # seconds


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


def is_same(old, new):
    def is_same_word(a, b):
        if a == b:
            return True
        try:
            return '.' in a and '.' in b and abs(float(a) - float(b)) <= LENGTHS + 1e-6 * abs(float(a))
        except ValueError:
            return False
    return len(old) == len(new) and all(map(is_same_word, old, new))


old, new = read(sys.argv[1]), read(sys.argv[2])
differences = collections.defaultdict(list)
times = collections.defaultdict(lambda: [0, 0, 0, 0, 0])  # questions, seconds and the longest, old and new
for question in sorted(old.keys() | new.keys()):
    operator = question.split()[0]
    (a, old_time), (b, new_time) = (answers.get(question, (['NOT', 'ASKED'], 0)) for answers in (old, new))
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
