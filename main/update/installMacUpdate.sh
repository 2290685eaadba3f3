#!/bin/sh
# Replaces the application bundle once the application has quit, and starts it again.
# On a failure it leaves a code for the next start to report and opens the current version.
set -eu

archive=$1
target=$2
staging=$3
app_pid=$4
expected_id=$5
expected_name=$6
expected_version=$7
expected_team=$8
install_dir=$9
result_file=${10}
log_file=${11}
process_lister=${12:-/bin/ps}
expected_arch=${13:-}

process_list=$result_file.processes
temporary=$target.update-in-progress
backup=$target.previous-update

# A failing redirection of "exec" would end the shell, so the file is tried in a subshell first.
(: >>"$log_file") 2>/dev/null || log_file=/dev/null
exec >>"$log_file" 2>&1
echo "macOS update helper started at $(date)" || true

trap 'rm -rf "$install_dir" "$process_list" || true' EXIT

fail() {
  echo "$1" >"$result_file" || true
  rm -rf "$temporary" || true
  if [ -e "$target" ]; then /usr/bin/open "$target" || true; fi
  exit "$1"
}

# Helper processes outlive the main one for a moment, and the user may have started the application again.
wait_until_app_is_gone() {
  looks=0
  while :; do
    "$process_lister" -axww -o command= >"$process_list" || fail 20
    running=$(ZUNO_WAIT_PREFIX="$target/Contents/MacOS/" \
      awk 'index($0, ENVIRON["ZUNO_WAIT_PREFIX"]) == 1 { print "yes"; exit }' "$process_list") || fail 20
    [ -n "$running" ] || return 0
    looks=$((looks + 1))
    [ "$looks" -lt 150 ] || fail 20
    sleep 0.2
  done
}

# Prints nothing for a missing key.
plist_value() {
  value=$(/usr/libexec/PlistBuddy -c "Print :$1" "$plist") || value=
  printf '%s' "$value"
}

[ -f "$archive" ] || fail 10
case $target in *.app) ;; *) fail 11 ;; esac

waits=0
while kill -0 "$app_pid" 2>/dev/null; do
  [ "$waits" -lt 3000 ] || fail 23
  waits=$((waits + 1))
  sleep 0.2
done
wait_until_app_is_gone

rm -rf "$staging" || fail 12
mkdir -p "$staging" || fail 12
/usr/bin/ditto -x -k "$archive" "$staging" || fail 12
bundle=$(/usr/bin/find "$staging" -maxdepth 2 -type d -name '*.app' | head -n 1)
[ -n "$bundle" ] || fail 12
[ "${bundle##*/}" = "$expected_name" ] || fail 13

plist=$bundle/Contents/Info.plist
[ -f "$plist" ] || fail 14
[ -z "$expected_id" ] || [ "$(plist_value CFBundleIdentifier)" = "$expected_id" ] || fail 15

version=$(plist_value CFBundleShortVersionString)
expected_version=${expected_version#[vV]}
[ -z "$expected_version" ] || [ "${version#[vV]}" = "$expected_version" ] || fail 16

executable=$bundle/Contents/MacOS/$(plist_value CFBundleExecutable)
[ -f "$executable" ] || fail 24
[ -n "$expected_arch" ] || fail 24
architectures=$(/usr/bin/lipo -archs "$executable") || fail 24
case " $architectures " in *" $expected_arch "*) ;; *) fail 24 ;; esac

/usr/bin/codesign --verify --deep --strict "$bundle" || fail 17
team=$(/usr/bin/codesign -dv "$bundle" 2>&1 | sed -n 's/^TeamIdentifier=//p' | head -n 1)
[ "$team" = "$expected_team" ] || fail 18

# The copy lies beside the target, so that the swap is two renames on one volume.
wait_until_app_is_gone
rm -rf "$temporary" || fail 19
/usr/bin/ditto "$bundle" "$temporary" || fail 19

wait_until_app_is_gone
rm -rf "$backup" || fail 21
# Between the two renames there is no application, so a logout or shutdown has to wait for them.
trap '' HUP INT TERM
if [ -e "$target" ]; then /bin/mv "$target" "$backup" || fail 21; fi
if ! /bin/mv "$temporary" "$target"; then
  rm -rf "$target" || true
  if [ -e "$backup" ]; then /bin/mv "$backup" "$target" || true; fi
  fail 22
fi
trap - HUP INT TERM

rm -f "$result_file" "$archive" || true
/usr/bin/open "$target"
