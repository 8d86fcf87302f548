#!/bin/sh
# What was downloaded into people's own folders goes with the package: its updates, and with a purge the speech models,
# too. All else there is theirs.
case $1 in
  remove) downloads=updates ;;
  purge) downloads=speech-models ;;
  *) exit 0 ;;
esac
for home in /home/*/; do
  folder=$home.config/@DATA@/$downloads
  # With the rights of whoever lives there, since a link may lead anywhere.
  [ ! -d "$folder" ] || setpriv --reuid="$(stat -c %u "$home")" --regid="$(stat -c %g "$home")" \
    --clear-groups rm -rf "$folder" || true
done
