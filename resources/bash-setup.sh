# What the terminals of the code workbench start bash with, in place of ~/.bashrc.
if [ -e ~/.bashrc ]; then . ~/.bashrc; fi

# Tells the application how the last command ended and where the shell is, and leaves its exit code to other prompts.
__quorvel_prompt() {
  local code=$?
  printf '\033]633;QUORVEL;%s;%s\007' "$code" "$PWD"
  return "$code"
}
PROMPT_COMMAND="__quorvel_prompt${PROMPT_COMMAND:+;$PROMPT_COMMAND}"
