// The tasks that trees may name. A task is a struct with its FIELDS, and its name in the list at the end of its file.
#pragma once
#include <functional>
#include <map>
#include <memory>

#include "core/types/TypeInfo.h"
#include "engine/TypeName.h"
#include "engine/behaviour/Task.h"

namespace Drovix::AI::Tasks {

/// Fills the fields of a task from the text of a tree.
class ITaskReader {
public:
    virtual void ReadField(const char* p_name, const TypeInfo& p_type, void* p_value) = 0;

    /// Returns the value inside a variable. Creates the value when the variable is empty. Null when the variable has
    /// another type.
    using Access = void* (*)(std::any& p_variable);
    /// Returns the name of the variable to which the parameter is bound, or an empty text.
    virtual std::string ReadParameter(const char* p_name, const TypeInfo& p_type, void* p_own, Access p_access) = 0;

protected:
    ~ITaskReader() = default;
};

class TaskTable {
public:
    using Maker = std::function<std::unique_ptr<Engine::Task>(Engine::Blackboard&)>;
    struct Row {
        Maker (*Read)(ITaskReader& p_reader);
        bool IsCondition;
    };

    template <class... T>
    void Add() {
        (Rows.emplace(SimpleTypeName<T>(), Row{Read<T>, std::derived_from<T, Engine::ConditionTask>}), ...);
    }

    std::map<std::string_view, Row> Rows;

private:
    template <class T>
    static void* ValueIn(std::any& p_variable) {
        if (!p_variable.has_value()) p_variable.emplace<T>();
        return std::any_cast<T>(&p_variable);
    }

    struct Fill {
        ITaskReader& Reader;
        template <class T>
        void operator()(const char* p_name, T& p_field) const {
            Reader.ReadField(p_name, InfoOf<T>(), &p_field);
        }
        template <class T>
        void operator()(const char* p_name, Engine::Parameter<T>& p_field) const {
            p_field.BindTo(Reader.ReadParameter(p_name, InfoOf<T>(), &*p_field, ValueIn<T>));
        }
    };

    template <class T>
    static Maker Read(ITaskReader& p_reader) {
        const auto original = std::make_shared<T>();
        ForEachField(*original, Fill{p_reader});
        return [original](Engine::Blackboard& p_board) -> std::unique_ptr<Engine::Task> {
            auto task = std::make_unique<T>(*original);
            ForEachField(*task, [&](const char*, auto& p_field) {
                if constexpr (requires { p_field.Connect(p_board); }) p_field.Connect(p_board);
            });
            return task;
        };
    }
};

void AddConditionTasks(TaskTable& p_table);
void AddCombatTasks(TaskTable& p_table);
void AddPositionTasks(TaskTable& p_table);
void AddExplorationTasks(TaskTable& p_table);
void AddMovementTasks(TaskTable& p_table);

}
