// The scripts that the code agent can write for each engine. `{Name}` is the class, `{left}` and the like are the names of
// the project's input actions, `{speed}` and `{jump}` numbers.

export type ScriptKind = 'player' | 'enemy' | 'health' | 'thing';
/**
 * These names are also the names of the template records below, which `scriptTemplate` relies on
 * when it looks one up.
 */
export type Engine = 'gdscript' | 'godotSharp' | 'unity' | 'lua';

/**
 * The key type makes the compiler ask for a script of each kind. `{speed}.0` needs a whole number:
 * 300 becomes `300.0`, but 2.5 would become `2.5.0`. In 2D the y axis points down, so gravity is
 * added and a jump is negative; `player3d` has both the other way round. Only gravity is
 * multiplied by `delta`, as `move_and_slide` applies the time step to the velocity itself. In
 * `health`, 30 left and 50 damage clamp to 0, then `changed` and `emptied` fire in that order; the
 * early return keeps further damage from firing them again.
 */
const gdscript: Record<ScriptKind | 'player3d', string> = {
  player: `class_name {Name}
extends CharacterBody2D

@export var speed: float = {speed}.0
@export var jump_speed: float = {jump}.0

var gravity: float = ProjectSettings.get_setting("physics/2d/default_gravity")


func _physics_process(delta: float) -> void:
	if not is_on_floor():
		velocity.y += gravity * delta
	elif Input.is_action_just_pressed("{up}"):
		velocity.y = -jump_speed
	velocity.x = Input.get_axis("{left}", "{right}") * speed
	move_and_slide()
`,
  player3d: `class_name {Name}
extends CharacterBody3D

@export var speed: float = 5.0
@export var jump_speed: float = 4.5

var gravity: float = ProjectSettings.get_setting("physics/3d/default_gravity")


func _physics_process(delta: float) -> void:
	if not is_on_floor():
		velocity.y -= gravity * delta
	elif Input.is_action_just_pressed("{jumpKey}"):
		velocity.y = jump_speed
	var way: Vector2 = Input.get_vector("{left}", "{right}", "{forward}", "{back}")
	var direction: Vector3 = transform.basis * Vector3(way.x, 0.0, way.y)
	velocity.x = direction.x * speed
	velocity.z = direction.z * speed
	move_and_slide()
`,
  enemy: `class_name {Name}
extends CharacterBody2D

@export var speed: float = {speed}.0
@export var sight: float = 240.0
@export var target: Node2D

var direction: float = 1.0
var gravity: float = ProjectSettings.get_setting("physics/2d/default_gravity")


func _physics_process(delta: float) -> void:
	velocity.y += gravity * delta
	if target and global_position.distance_to(target.global_position) < sight:
		direction = signf(target.global_position.x - global_position.x)
	elif is_on_wall():
		direction = -direction
	velocity.x = direction * speed
	move_and_slide()
`,
  health: `class_name {Name}
extends Node

signal changed(current: int)
signal emptied

@export var most: int = 100

@onready var current: int = most


func take_damage(amount: int) -> void:
	if current == 0:
		return
	current = maxi(current - amount, 0)
	changed.emit(current)
	if current == 0:
		emptied.emit()


func heal(amount: int) -> void:
	current = mini(current + amount, most)
	changed.emit(current)
`,
  thing: `class_name {Name}
extends Area2D

signal used(by: Node2D)

@export var enabled: bool = true


func _ready() -> void:
	body_entered.connect(use)


func use(by: Node2D) -> void:
	if enabled:
		used.emit(by)
`,
};

/**
 * The player copies `Velocity` into a local and writes it back before `MoveAndSlide`, because C#
 * does not let a field of a struct returned by a property be set in place. Godot needs the classes
 * to be `partial`, and signal delegates to end in `EventHandler`; `SignalName.Changed` is the name
 * without that ending. `Current` is set in `_Ready`, when a `Most` changed in the editor has been
 * loaded. Filling must leave other braces, such as `{ get; private set; }`, untouched. An enemy
 * straight above or below its target gets a sign of 0 and stands still.
 */
const godotSharp: Record<ScriptKind, string> = {
  player: `using Godot;

public partial class {Name} : CharacterBody2D
{
    [Export] public float Speed = {speed}f;
    [Export] public float JumpSpeed = {jump}f;

    private readonly float gravity = ProjectSettings.GetSetting("physics/2d/default_gravity").AsSingle();

    public override void _PhysicsProcess(double delta)
    {
        Vector2 velocity = Velocity;
        if (!IsOnFloor())
            velocity.Y += gravity * (float)delta;
        else if (Input.IsActionJustPressed("{up}"))
            velocity.Y = -JumpSpeed;
        velocity.X = Input.GetAxis("{left}", "{right}") * Speed;
        Velocity = velocity;
        MoveAndSlide();
    }
}
`,
  enemy: `using Godot;

public partial class {Name} : CharacterBody2D
{
    [Export] public float Speed = {speed}f;
    [Export] public float Sight = 240f;
    [Export] public Node2D Target;

    private float direction = 1f;

    public override void _PhysicsProcess(double delta)
    {
        if (Target != null && GlobalPosition.DistanceTo(Target.GlobalPosition) < Sight)
            direction = Mathf.Sign(Target.GlobalPosition.X - GlobalPosition.X);
        else if (IsOnWall())
            direction = -direction;
        Velocity = new Vector2(direction * Speed, Velocity.Y + 980f * (float)delta);
        MoveAndSlide();
    }
}
`,
  health: `using Godot;

public partial class {Name} : Node
{
    [Signal] public delegate void ChangedEventHandler(int current);
    [Signal] public delegate void EmptiedEventHandler();

    [Export] public int Most = 100;

    public int Current { get; private set; }

    public override void _Ready()
    {
        Current = Most;
    }

    public void TakeDamage(int amount)
    {
        if (Current == 0)
            return;
        Current = Mathf.Max(Current - amount, 0);
        EmitSignal(SignalName.Changed, Current);
        if (Current == 0)
            EmitSignal(SignalName.Emptied);
    }

    public void Heal(int amount)
    {
        Current = Mathf.Min(Current + amount, Most);
        EmitSignal(SignalName.Changed, Current);
    }
}
`,
  thing: `using Godot;

public partial class {Name} : Area2D
{
    [Signal] public delegate void UsedEventHandler(Node2D by);

    [Export] public bool Enabled = true;

    public override void _Ready()
    {
        BodyEntered += Use;
    }

    public void Use(Node2D by)
    {
        if (Enabled)
            EmitSignal(SignalName.Used, by);
    }
}
`,
};

/**
 * Speeds are fixed here, in Unity's units, so a number in the request changes nothing in these
 * scripts. `GetButtonDown` is true for one frame only, and a frame may pass without a physics
 * step; so `Update` gathers the press in `jumps` and `FixedUpdate` uses it. It is cleared after
 * each step, even in the air, or a press there would cause a jump on landing. `~0` means all
 * layers. The enemy turns when the contact normal is mostly sideways: a wall's (1, 0) passes 0.5,
 * a floor's (0, 1) does not. `RequireComponent` ensures that `GetComponent` finds a body.
 */
const unity: Record<ScriptKind, string> = {
  player: `using UnityEngine;

[RequireComponent(typeof(Rigidbody2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private float speed = 6f;
    [SerializeField] private float jumpSpeed = 9f;
    [SerializeField] private LayerMask ground = ~0;

    private Rigidbody2D body;
    private bool jumps;

    private void Awake()
    {
        body = GetComponent<Rigidbody2D>();
    }

    private void Update()
    {
        jumps |= Input.GetButtonDown("Jump");
    }

    private void FixedUpdate()
    {
        Vector2 velocity = body.velocity;
        velocity.x = Input.GetAxis("Horizontal") * speed;
        if (jumps && body.IsTouchingLayers(ground))
            velocity.y = jumpSpeed;
        jumps = false;
        body.velocity = velocity;
    }
}
`,
  enemy: `using UnityEngine;

[RequireComponent(typeof(Rigidbody2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private float speed = 3f;
    [SerializeField] private float sight = 5f;
    [SerializeField] private Transform target;

    private Rigidbody2D body;
    private float direction = 1f;

    private void Awake()
    {
        body = GetComponent<Rigidbody2D>();
    }

    private void FixedUpdate()
    {
        if (target && Vector2.Distance(transform.position, target.position) < sight)
            direction = Mathf.Sign(target.position.x - transform.position.x);
        body.velocity = new Vector2(direction * speed, body.velocity.y);
    }

    private void OnCollisionEnter2D(Collision2D collision)
    {
        if (Mathf.Abs(collision.GetContact(0).normal.x) > 0.5f)
            direction = -direction;
    }
}
`,
  health: `using System;
using UnityEngine;

public class {Name} : MonoBehaviour
{
    [SerializeField] private int most = 100;

    public event Action<int> Changed;
    public event Action Emptied;

    public int Current { get; private set; }

    private void Awake()
    {
        Current = most;
    }

    public void TakeDamage(int amount)
    {
        if (Current == 0)
            return;
        Current = Mathf.Max(Current - amount, 0);
        Changed?.Invoke(Current);
        if (Current == 0)
            Emptied?.Invoke();
    }

    public void Heal(int amount)
    {
        Current = Mathf.Min(Current + amount, most);
        Changed?.Invoke(Current);
    }
}
`,
  thing: `using System;
using UnityEngine;

[RequireComponent(typeof(Collider2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private bool usable = true;

    public event Action<GameObject> Used;

    private void OnTriggerEnter2D(Collider2D other)
    {
        Use(other.gameObject);
    }

    public void Use(GameObject by)
    {
        if (usable)
            Used?.Invoke(by);
    }
}
`,
};

/**
 * No engine is called here: the game must call `update` with the seconds passed, and draw the
 * result. The player's starting `y` is its floor, y grows downwards, and `math.min` stops the fall
 * there. With a jump of 380 and a `delta` of 0.1, the velocity goes to -380, gravity adds 98, and
 * -282 lifts it by 28.2. Left and right together cancel out. The enemy looks for the player before
 * its bounds, so a chase can lead past `from` or `to`; once the player is out of sight, the bounds
 * send it back. `onEmptied` and `onUsed` may be nil.
 */
const lua: Record<ScriptKind, string> = {
  player: `local {Name} = {}
{Name}.__index = {Name}

local SPEED = {speed}
local JUMP_SPEED = {jump}
local GRAVITY = 980

function {Name}.new(x, y)
	return setmetatable({ x = x, y = y, velocityY = 0, floor = y }, {Name})
end

-- "input" says what is pressed: left, right, jump.
function {Name}:update(delta, input)
	local direction = (input.right and 1 or 0) - (input.left and 1 or 0)
	self.x = self.x + direction * SPEED * delta
	if input.jump and self.y >= self.floor then
		self.velocityY = -JUMP_SPEED
	end
	self.velocityY = self.velocityY + GRAVITY * delta
	self.y = math.min(self.y + self.velocityY * delta, self.floor)
end

return {Name}
`,
  enemy: `local {Name} = {}
{Name}.__index = {Name}

local SPEED = {speed}
local SIGHT = 240

function {Name}.new(x, from, to)
	return setmetatable({ x = x, from = from, to = to, direction = 1 }, {Name})
end

function {Name}:update(delta, player)
	if math.abs(player.x - self.x) < SIGHT then
		self.direction = player.x < self.x and -1 or 1
	elseif self.x <= self.from then
		self.direction = 1
	elseif self.x >= self.to then
		self.direction = -1
	end
	self.x = self.x + self.direction * SPEED * delta
end

return {Name}
`,
  health: `local {Name} = {}
{Name}.__index = {Name}

function {Name}.new(most, onEmptied)
	return setmetatable({ most = most, current = most, onEmptied = onEmptied }, {Name})
end

function {Name}:takeDamage(amount)
	if self.current == 0 then
		return
	end
	self.current = math.max(self.current - amount, 0)
	if self.current == 0 and self.onEmptied then
		self.onEmptied()
	end
end

function {Name}:heal(amount)
	self.current = math.min(self.current + amount, self.most)
end

return {Name}
`,
  thing: `local {Name} = {}
{Name}.__index = {Name}

function {Name}.new(onUsed)
	return setmetatable({ enabled = true, onUsed = onUsed }, {Name})
end

function {Name}:use(by)
	if self.enabled and self.onUsed then
		self.onUsed(by)
	end
end

return {Name}
`,
};

/**
 * Gives the text with its placeholders still in it; the caller has to fill them.
 */
export function scriptTemplate(engine: Engine, kind: ScriptKind, in3d: boolean): string {
  // `in3d` counts only for a GDScript player: an enemy asked for in 3D still gets the 2D script.
  // Returning here also narrows `engine` to the three names that the lookup below has.
  if (engine === 'gdscript') return gdscript[kind === 'player' && in3d ? 'player3d' : kind];
  // The shorthand makes each record's variable name its key, so renaming one of them breaks the
  // lookup at compile time.
  return { godotSharp, unity, lua }[engine][kind];
}
