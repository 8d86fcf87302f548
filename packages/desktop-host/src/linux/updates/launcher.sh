#!/bin/sh
# Starts the newest version: the installed one, or an update that this person has taken.
launcher=$(readlink -f "$0")
program=${launcher%/bin/*}/lib/@NAME@
updates=${XDG_CONFIG_HOME:-$HOME/.config}/@DATA@/updates

# An update gets one try. Once it runs, it makes itself the current one; until then the last one stays.
choice=current
mv -T "$updates/next" "$updates/tried" 2>/dev/null && choice=tried
update=$(readlink -f "$updates/$choice")/usr/lib/@NAME@
if [ -x "$update/@NAME@" ] &&
  dpkg --compare-versions "$(cat "$update/version")" gt "$(cat "$program/version")"; then
  program=$update
fi

export LOOMWELL_LAUNCHER="$launcher"
if [ $choice = current ]; then exec "$program/@NAME@" "$program/main/index.js" "$@"; fi
"$program/@NAME@" "$program/main/index.js" "$@" && exit
# Nobody is left without a program because an update is broken.
if [ -e "$updates/tried" ]; then exec "$launcher" "$@"; fi
exit 1
